/*
 * Mounts the input layer in a real browser, drives it with mouse, keyboard and composition events,
 * and compares the inputs it hands to `send`. They collect in one shared array, which is emptied
 * before each test and again inside a test where the click that takes control is of no interest.
 * The last test calls the pure rules for places, wheels and texts directly.
 */
import { beforeEach, expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { cdp, page, userEvent } from "vitest/browser";
import type { UserInput } from "../../../shared/remoteControl/inputs.ts";
import "../../look/base.css";
import { RemoteControlInputLayer } from "./RemoteControlInputLayer.tsx";
import { mapPointToVideoFrame, textPieces, wheelPixels } from "./remoteInputRules.ts";

const sent: UserInput[] = [];
const send = (input: UserInput) => void sent.push(input);
const RELEASE = { type: "release" };
const press = (code: string) => ({ type: "key", code, down: true });
const lift = (code: string) => ({ type: "key", code, down: false });
const surface = page.getByRole("textbox", { name: "Управление удалённым экраном" });

/** A picture of 400 by 200 in a box of 400 by 300: there is a bar of 50 above it and below. */
async function showLayer(platform = "desktop-windows") {
  // The tools are drawn through a portal, so they need an element outside the layer.
  const toolbarHost = document.body.appendChild(document.createElement("div"));
  await render(
    <div style={{ position: "relative", width: 400, height: 300 }}>
      <RemoteControlInputLayer
        frame={{ width: 800, height: 400 }}
        send={send}
        platform={platform}
        toolbarHost={toolbarHost}
      />
    </div>,
  );
}

/** A real mouse, at a place of the box. */
async function mouse(type: "mousePressed" | "mouseMoved" | "mouseReleased", x: number, y: number, held = false) {
  // The protocol counts from the corner of the whole page, while the test may run in a frame. The
  // frame's offset is therefore added, or zero if there is no frame.
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect();
  const box = surface.element().getBoundingClientRect();
  // Bit 1 is the left button. A release is sent with 0, since nothing is held any more.
  const buttons = held ? 1 : 0;
  const button = type === "mouseMoved" && !held ? "none" : "left";
  const place = { x: frame.left + box.left + x, y: frame.top + box.top + y };
  await cdp().send("Input.dispatchMouseEvent", { type, ...place, button, buttons, clickCount: 1 });
}

const click = async (x = 200, y = 150) => {
  await mouse("mousePressed", x, y, true);
  await mouse("mouseReleased", x, y);
};

beforeEach(() => {
  sent.length = 0;
});

test("only a press on the picture takes the mouse, and a drag beyond it stays at its edge", async () => {
  await showLayer();
  // At y 20 the click falls on the bar, which ends at 50, so control is not taken and the move
  // after it sends nothing.
  await click(200, 20);
  await mouse("mouseMoved", 200, 150);
  expect(sent).toEqual([]);

  // The picture starts at y 50 and is 200 high: x is 100 / 400 = 0.25 and y is (100 - 50) / 200 =
  // 0.25. The drag to x 500 is held at 1.
  await mouse("mousePressed", 100, 100, true);
  await mouse("mouseMoved", 500, 100, true);
  await mouse("mouseReleased", 500, 100);
  // With no button held, a place on the lower bar is not pulled back to the edge, so this move is
  // missing from the list.
  await mouse("mouseMoved", 200, 290);
  expect(sent).toEqual([
    { type: "button", x: 0.25, y: 0.25, button: 0, down: true },
    { type: "move", x: 1, y: 0.25 },
    { type: "button", x: 1, y: 0.25, button: 0, down: false },
  ]);
});

test("words go as text, shortcuts as keys, and Escape gives everything back", async () => {
  await showLayer();
  await click();
  sent.length = 0;
  await cdp().send("Input.insertText", { text: "Ё" });
  await userEvent.keyboard("!{Enter}{Control>}c{/Control}");
  // Unfinished composition must not be sent. Only the committed text appears below, and only once.
  await cdp().send("Input.imeSetComposition", { text: "に", selectionStart: 1, selectionEnd: 1 });
  await cdp().send("Input.insertText", { text: "日本" });
  const shortcut = [press("ControlLeft"), press("KeyC"), lift("KeyC"), lift("ControlLeft")];
  const enter = [press("Enter"), lift("Enter")];
  expect(sent).toEqual([
    { type: "text", text: "Ё" },
    { type: "text", text: "!" },
    ...enter,
    ...shortcut,
    { type: "text", text: "日本" },
  ]);

  await userEvent.keyboard("{Shift>}{Escape}");
  // Escape itself is not sent. The release also covers Shift, which is still down here.
  expect(sent.slice(-2)).toEqual([press("ShiftLeft"), RELEASE]);
  await expect.element(page.getByRole("button", { name: "Освободить мышь Esc" })).toHaveFocus();
  await expect.element(page.getByText("Управление приостановлено")).toBeVisible();
  sent.length = 0;
  // The focus is on the release button now, so neither the end of Shift nor the letter reaches the
  // remote side.
  await userEvent.keyboard("{/Shift}x");
  expect(sent).toEqual([]);
});

test("without a mouse, Enter takes the keyboard there and stays here, with the modifiers that were chosen", async () => {
  await showLayer();
  await page.getByRole("button", { name: "Alt" }).click();
  surface.element().focus();
  // The x comes before control is taken and is dropped. Enter is held for three key downs: the
  // first takes control and presses the chosen Alt, and the repeats send nothing.
  await userEvent.keyboard("x{Enter>3/}{F4}");
  expect(sent).toEqual([press("AltLeft"), press("F4"), lift("F4")]);
});

test("what is pasted here stays here, and whoever turns away holds nothing", async () => {
  await showLayer();
  await click();
  sent.length = 0;
  const data = new DataTransfer();
  data.setData("text/plain", "secret");
  const paste = new ClipboardEvent("paste", { clipboardData: data, bubbles: true, cancelable: true });
  // False means that the default action was prevented, so the text does not enter the field.
  expect(surface.element().dispatchEvent(paste)).toBe(false);
  window.dispatchEvent(new Event("blur"));
  await expect.element(page.getByText("Управление приостановлено")).toBeVisible();
  expect(sent).toEqual([RELEASE]);
});

test("a chosen modifier goes down with the next click, and a chord is pressed whole", async () => {
  await showLayer("desktop-macos");
  await page.getByRole("button", { name: "⌘" }).click();
  await click();
  await userEvent.keyboard("q");
  // Command goes down before the button does, and is not lifted after the click, so that q still
  // meets it.
  expect(sent.map(({ type }) => type)).toEqual(["key", "button", "button", "key", "key"]);
  expect(sent[0]).toEqual(press("MetaLeft"));
  sent.length = 0;
  await page.getByRole("button", { name: "Сменить окно" }).click();
  const chord = [press("MetaLeft"), press("Tab"), lift("Tab"), lift("MetaLeft")];
  // The Command held since the click is let go before the chord presses its own.
  expect(sent).toEqual([RELEASE, RELEASE, ...chord]);
});

test("on a Mac, keys whose end nobody reports come up with Command", async () => {
  await showLayer();
  await click();
  sent.length = 0;
  const tell = (type: string, code: string, key: string) =>
    surface.element().dispatchEvent(new KeyboardEvent(type, { code, key, metaKey: true, bubbles: true }));
  // macOS browsers send no keyup for a key released while Command is held, so none is sent for C.
  // It must still come up, and before Command.
  tell("keydown", "MetaLeft", "Meta");
  tell("keydown", "KeyC", "c");
  tell("keyup", "MetaLeft", "Meta");
  expect(sent).toEqual([press("MetaLeft"), press("KeyC"), lift("KeyC"), lift("MetaLeft")]);
});

test("places, wheels and long texts are put into what an input can say", () => {
  const box = { left: 10, top: 0, width: 400, height: 300 };
  expect(mapPointToVideoFrame(box, 800, 400, 110, 20)).toBeNull();
  // A picture without a size has no places, even when the point is to be held inside.
  expect(mapPointToVideoFrame(box, 0, 0, 110, 100, true)).toBeNull();
  const turns = [
    [3, 1],
    [1, 2],
    [5000, 0],
  ].map(([deltaY = 0, deltaMode = 0]) => wheelPixels({ deltaX: 0, deltaY, deltaMode }).dy);
  // Three lines make 48 pixels, so a line is 16. One page makes 500, and 5000 pixels are cut to
  // 1000.
  expect(turns).toEqual([48, 500, 1000]);
  // The emoji takes two units and would be split at 128 after 127 letters, so it opens the second
  // piece: 2 + 126 = 128, leaving 171 - 126 = 45. The line break is in none of the pieces.
  expect(textPieces(`${"ж".repeat(127)}\n😀${"ж".repeat(171)}`).map(({ length }) => length)).toEqual([127, 128, 45]);
});
