/*
 * Runs the page's side of the bridge without Electron: one emitter plays the page's events,
 * another the messages of the host. The fake host answers each invoke with "asked", so that word
 * proves a request went out, while false or an empty list means that the page's side refused it.
 */
import { EventEmitter } from "node:events";
import { afterEach, expect, test, vi } from "vitest";
import { createDesktopBridge, type PageChannels } from "./desktopBridge.ts";
import { watchPasteGestures } from "./pasteGestures.ts";

afterEach(() => void vi.useRealTimers());

function loadPage() {
  const [page, events] = [new EventEmitter(), new EventEmitter()];
  const ipc = { invoke: vi.fn(async () => "asked"), sendSync: vi.fn(() => true), on: events.on.bind(events) };
  const gestures = watchPasteGestures({ addEventListener: page.on.bind(page) as Window["addEventListener"] });
  return {
    bridge: createDesktopBridge(ipc as unknown as PageChannels, [], gestures),
    // Trusted unless the fields say otherwise, because they are spread last.
    user: (type: string, fields = {}) => page.emit(type, { isTrusted: true, ...fields }),
    hostSends: (channel: string, payload: object) => events.emit("velmo-desktop:event", {}, { channel, payload }),
  };
}

/**
 * Matches the exact selector text only, so the test also pins down the class and the attribute
 * that the gestures look for.
 */
const inside = (selector: string) => ({ closest: (asked: string) => (asked === selector ? {} : null) });

test("copied files can be read once, and only just after the user pasted", async () => {
  vi.useFakeTimers();
  const { bridge, user } = loadPage();
  // Asks twice before reading: asking must not use up the paste, but reading must.
  const probe = async () => [bridge.hasClipboardFiles(), bridge.hasClipboardFiles(), await bridge.readClipboardFiles()];
  const refused = [false, false, []];

  user("paste", { isTrusted: false });
  expect(await probe()).toEqual(refused);
  user("paste");
  // The deadline itself still counts, so 1500 ms passes and 1501 ms below does not. The refusal in
  // between comes without any time passing, from the paste having been used.
  vi.advanceTimersByTime(1500);
  expect(await probe()).toEqual([true, true, "asked"]);
  expect(await probe()).toEqual(refused);
  user("paste");
  vi.advanceTimersByTime(1501);
  expect(await probe()).toEqual(refused);
});

const SHORTCUT = { key: "V", code: "KeyV", shiftKey: true, ctrlKey: true, target: inside(".composerRichInput") };

// The Russian row has a Cyrillic letter as its key, so only the key code can match it. An ordinary
// paste opens the clipboard's files but not the plain paste.
test.each([
  ["the shortcut", "keydown", SHORTCUT, "asked"],
  ["the shortcut in the Russian layout", "keydown", { ...SHORTCUT, key: "М" }, "asked"],
  ["the button", "click", { target: inside("[data-composer-plain-paste]") }, "asked"],
  ["the shortcut with Alt", "keydown", { ...SHORTCUT, altKey: true }, false],
  ["the shortcut in another field", "keydown", { ...SHORTCUT, target: inside("input") }, false],
  ["an ordinary paste", "paste", {}, false],
])("plain paste after %s", async (_gesture, type, fields, outcome) => {
  const { bridge, user } = loadPage();
  user(type, fields);
  // The second call is false in every row, since a gesture is used up by the first.
  expect([await bridge.pastePlainText(), await bridge.pastePlainText()]).toEqual([outcome, false]);
});

test("links that came before anybody listened reach the first who stays; other events are not replayed", async () => {
  const { bridge, hostSends } = loadPage();
  const [left, first, later] = [vi.fn(), vi.fn(), vi.fn()];
  hostSends("deep-link", { url: "velmo://1" });
  hostSends("lifecycle", { kind: "show" });
  for (const subscribe of [
    () => bridge.subscribe(left)(),
    () => bridge.subscribe(first),
    () => bridge.subscribe(later),
  ]) {
    subscribe();
    // Lets the delivery queued by the subscription run before the next one subscribes. The first
    // handler has already left by then, so the link finds nobody and is held again for the second.
    await Promise.resolve();
  }
  hostSends("deep-link", { url: "velmo://2" });
  const urls = (handler: typeof first) => handler.mock.calls.map(([event]) => event.payload.url);
  expect([left, first, later].map(urls)).toEqual([[], ["velmo://1", "velmo://2"], ["velmo://2"]]);
});
