import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { keepAim } from "./keepAim.ts";

const HEIGHT = 40;
let drawn = 0;
const rows = (names: string[], className?: string, list?: string) => (
  <div className={list} style={{ position: "fixed", top: 0 }}>
    {names.map((name) => (
      <button
        key={name}
        type="button"
        className={className}
        style={{ display: "block", height: HEIGHT, padding: 0 }}
        onClick={() => press(name)}
      >
        {/* What has come in is drawn anew inside the row. */}
        <span key={++drawn} style={{ display: "block", height: HEIGHT }}>
          {name}
        </span>
      </button>
    ))}
  </div>
);
const chats = (...names: string[]) => rows(names, "chatRow");
const people = (...names: string[]) => rows(names, undefined, "virtualRows");
const press = vi.fn();

/** By the mouse, at the middle of the second row. */
function send(type: string, timeStamp = 5000, place = document.elementFromPoint(5, HEIGHT * 1.5)) {
  const event = new PointerEvent(type, { bubbles: true, cancelable: true, pointerType: "mouse" });
  Object.defineProperty(event, "timeStamp", { value: timeStamp });
  place?.dispatchEvent(event);
}

test.each([
  ["the chat that it was meant for", ["c", "a", "b"], 0, ["pointerover"], ["b"]],
  ["the same chat, if that has stayed", ["a", "b", "c"], 0, [], ["b"]],
  ["none, if that has gone", ["a", "c"], 0, [], []],
  ["the one that one has had time to see", ["c", "a", "b"], 1000, ["pointerover"], ["a"]],
  ["the one to which one has scrolled", ["c", "a", "b"], 0, ["wheel"], ["a"]],
])("a press where rows have just moved opens %s", async (_, moved, later, meanwhile, opened) => {
  press.mockClear();
  keepAim();
  const { rerender } = await render(chats("a", "b", "c"));
  send("pointerover");
  send("pointermove");
  await rerender(chats(...moved));
  for (const type of meanwhile) send(type);
  send("pointerdown", 5000 + later);
  send("click", 9000);
  expect(press.mock.calls.flat()).toEqual(opened);
});

test("rows that move while the button is down do not take the press away", async () => {
  press.mockClear();
  keepAim();
  const { container, rerender } = await render(people("a", "b", "c"));
  for (const type of ["pointerover", "pointermove", "pointerdown"]) send(type);
  await rerender(people("c", "a", "b"));
  // It began on one row and ended on another, so the browser reports what holds both.
  send("click", 5100, container.firstElementChild);
  expect(press.mock.calls.flat()).toEqual(["b"]);
});
