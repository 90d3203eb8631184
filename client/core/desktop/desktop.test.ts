import { afterEach, expect, test, vi } from "vitest";
import type { DesktopEvent } from "../../../shared/desktop/bridge.ts";
import { subscribeDesktopEvents } from "./bridge.ts";
import { copyTextToClipboard } from "./clipboard.ts";
import { desktopReadClipboardFiles } from "./clipboardFiles.ts";
import { claimDeepLinks, clientPlatform, collectDeepLinks } from "./desktopState.ts";
import { desktopEnsureMediaAccess, pickDefaultScreenSource } from "./mediaCapture.ts";
import { desktopSetWindowFullscreen } from "./windows.ts";

afterEach(() => vi.unstubAllGlobals());

const host = (members: object | undefined) => vi.stubGlobal("velmoDesktop", members);
const broken = () => Promise.reject(new Error("no handler"));

test.each([
  ["a browser", undefined, "web", "granted"],
  ["an older host", {}, "desktop", "unknown"],
  ["a failing host", { getState: broken, ensureMediaAccess: broken, listScreenSources: broken }, "desktop", "unknown"],
])("%s gets harmless answers", async (_, members, platform, camera) => {
  host(members);
  expect(await clientPlatform()).toBe(platform);
  expect(await desktopEnsureMediaAccess({ camera: true })).toEqual({
    camera,
    microphone: "not-requested",
    screen: "not-requested",
  });
  expect(await pickDefaultScreenSource()).toEqual({ ok: false, source: null });
  expect(await desktopSetWindowFullscreen(true)).toEqual({ ok: false, fullScreen: false });
});

test("an event that ends a subscription stays on this side of the bridge, which could not copy it", () => {
  const leave = vi.fn<(...copied: unknown[]) => void>();
  host({ subscribe: () => leave });
  const use = new AbortController();
  use.signal.addEventListener(
    "abort",
    subscribeDesktopEvents(() => {}),
  );
  use.abort();
  expect(leave.mock.calls).toEqual([[]]);
});

test("deep links reach the shell once each, whoever read the state and however early they came", async () => {
  const waiting = ["velmo://at-start"];
  let send = (_: DesktopEvent) => {};
  host({
    getState: async () => ({ platform: "darwin", pendingDeepLinks: waiting.splice(0) }),
    subscribe: (listener: typeof send) => (send = listener),
  });
  const sendLink = (url: string) => send({ channel: "deep-link", payload: { url } });
  const opened: string[] = [];

  expect(await clientPlatform()).toBe("desktop-macos");
  collectDeepLinks();
  sendLink("velmo://early");
  const release = claimDeepLinks((url) => opened.push(url));
  sendLink("velmo://live");
  release();
  sendLink("velmo://between");
  expect(opened).toHaveLength(3);
  claimDeepLinks((url) => opened.push(url));
  expect(opened).toEqual(["velmo://at-start", "velmo://early", "velmo://live", "velmo://between"]);
});

test("text that the host does not copy goes to the page's clipboard, and a failure is no success", async () => {
  const writeText = vi.fn().mockResolvedValueOnce(undefined).mockRejectedValueOnce(new Error("denied"));
  host({ copyText: async () => ({ ok: false }) });
  vi.stubGlobal("navigator", { clipboard: { writeText } });
  expect([await copyTextToClipboard("a"), await copyTextToClipboard("b")]).toEqual([{ ok: true }, { ok: false }]);
});

test("pasted files are asked for within the gesture, and unusable entries are left out", async () => {
  const bytes = new TextEncoder().encode("[text]").subarray(1, 5);
  const readClipboardFiles = vi.fn(async () => ({
    files: [
      { name: " ", bytes },
      { name: "list", bytes: [1] },
      { name: "a.txt", bytes },
    ],
  }));
  host({ readClipboardFiles });
  const reading = desktopReadClipboardFiles();
  expect(readClipboardFiles).toHaveBeenCalled();
  const { files } = await reading;
  expect(files).toMatchObject([{ name: "a.txt", type: "application/octet-stream" }]);
  expect(await files[0]?.text()).toBe("text");
});

test.each([
  [{ rejection: { code: "file_too_large", name: "", maxBytes: 64.9 * 1024 ** 2 } }, /«без названия».*максимум 64 МБ/],
  [{ rejection: { code: "total_too_large" } }, /превышает допустимый размер/],
  [[], /^Не удалось вставить файлы/],
])("a paste answered with %j says why it failed", async (reply, text) => {
  host({ readClipboardFiles: async () => reply });
  expect(await desktopReadClipboardFiles()).toEqual({ files: [], error: expect.stringMatching(text) });
});
