import { useRef } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { selectableTextOf, selectableTextRanges } from "./selectableText.ts";
import { orderSelectionEnds, selectionPoint, type MessageSelection } from "./selectionPoints.ts";
import { useCrossMessageSelection } from "./useCrossMessageSelection.ts";

const describeRange = async (selection: MessageSelection) =>
  orderSelectionEnds(selection)
    .map(({ id, offset }) => `${id}${offset}`)
    .join("-");

function Thread({ shown = "abcd", owner = "me:chat", enabled = true }) {
  const list = useRef<HTMLDivElement>(null);
  const ends = useCrossMessageSelection(enabled, owner, list, describeRange, () => {});
  return (
    <div ref={list}>
      {[...shown].map((id) => (
        <div key={id} data-message-id={id} data-message-time="2026-05-14T10:00:00Z">
          <span id={id} data-selection-text>{`текст ${id}`}</span>
        </div>
      ))}
      <button type="button">Ответить</button>
      <textarea />
      <output>{ends.join()}</output>
    </div>
  );
}

const textOf = (id: string) => document.getElementById(id)?.firstChild as Text;
const painted = () => [...CSS.highlights.values()].flatMap((highlight) => [...highlight].map(String));
const copyIsTaken = () => !document.dispatchEvent(new ClipboardEvent("copy", { cancelable: true }));

async function selectFromAToC() {
  getSelection()?.setBaseAndExtent(textOf("a"), 3, textOf("c"), 2);
  await expect.poll(painted).toEqual(["ст a", "текст b", "те"]);
}

function pointer(type: string, element: Element | null, init: PointerEventInit = {}) {
  element?.dispatchEvent(new PointerEvent(type, { bubbles: true, ...init }));
}

afterEach(() => {
  getSelection()?.removeAllRanges();
  vi.restoreAllMocks();
});

test("offsets and ranges count a line break once and skip what is no text", () => {
  const message = document.createElement("div");
  Object.assign(message.dataset, { messageId: "a", messageTime: "t" });
  message.innerHTML = "<p data-selection-text>раз<br>\nдва <i data-selection-ignore>10:42</i><b>три</b></p>";
  const text = message.children[0] as Element;

  expect(selectableTextOf(text)).toBe("раз\nдва три");
  expect(selectableTextRanges(text, 2, 9).map(String)).toEqual(["з", "два ", "т"]);
  expect(selectionPoint(text.childNodes[2] ?? null, 2)?.offset).toBe(5);
  expect(selectionPoint(text.querySelector("b"), 1)?.offset).toBe(11);
  expect(selectionPoint(text.querySelector("i"), 0)).toBeNull();
});

test("a drag outlives the message where it began, and copying gives the whole range", async () => {
  const write = vi.spyOn(navigator.clipboard, "write").mockResolvedValue();
  const view = await render(<Thread />);
  pointer("pointerdown", document.getElementById("a"));
  await selectFromAToC();
  getSelection()?.removeAllRanges();
  await view.rerender(<Thread shown="bcd" />);
  expect(painted()).toEqual(["текст b", "те"]);
  expect([...document.querySelectorAll("[data-retained-selection]")].map((element) => element.id)).toEqual(["b", "c"]);

  const last = document.getElementById("d") as Element;
  const { right, top } = last.getBoundingClientRect();
  pointer("pointermove", last, { clientX: right - 1, clientY: top + 4 });
  await expect.element(page.getByRole("status")).toHaveTextContent("a,d");

  expect(copyIsTaken()).toBe(true);
  expect(await (await write.mock.calls[0]?.[0][0]?.getType("text/plain"))?.text()).toBe("a3-d7");
  document.querySelector("textarea")?.focus();
  expect(copyIsTaken()).toBe(false);
});

test("Shift and buttons keep the selection; a plain press, Escape, another chat and the switch end it", async () => {
  const view = await render(<Thread />);
  const endings = [
    () => pointer("pointerdown", document.getElementById("d")),
    () => userEvent.keyboard("{Escape}"),
    () => view.rerender(<Thread owner="me:other" />),
    () => view.rerender(<Thread enabled={false} />),
  ];
  for (const end of endings) {
    await view.rerender(<Thread />);
    await selectFromAToC();
    getSelection()?.removeAllRanges();
    pointer("pointerdown", document.getElementById("d"), { shiftKey: true });
    pointer("pointerdown", document.querySelector("button"));
    await view.rerender(<Thread />);
    expect(painted()).toHaveLength(3);
    await end();
    await expect.poll(painted).toEqual([]);
    expect(copyIsTaken()).toBe(false);
  }
});
