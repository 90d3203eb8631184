import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { keepAim } from "./keepAim.ts";

const HEIGHT = 40;
const chats = (...names: string[]) => (
  <div style={{ position: "fixed", top: 0 }}>
    {names.map((name) => (
      <button
        key={name}
        type="button"
        className="chatRow"
        style={{ display: "block", height: HEIGHT }}
        onClick={() => press(name)}
      >
        {name}
      </button>
    ))}
  </div>
);
const press = vi.fn();

/** By the mouse, at the middle of the second row. */
function send(type: string, timeStamp = 5000) {
  const event = new PointerEvent(type, { bubbles: true, cancelable: true, pointerType: "mouse" });
  Object.defineProperty(event, "timeStamp", { value: timeStamp });
  document.elementFromPoint(5, HEIGHT * 1.5)?.dispatchEvent(event);
}

test.each([
  ["the chat that it was meant for", ["c", "a", "b"], 0, ["pointerover"], ["b"]],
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
