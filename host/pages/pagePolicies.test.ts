import { describe, expect, type Mock, test } from "vitest";
import { MINI_WINDOW_PARTITION } from "../calls/miniWindowLifecycle.ts";
import { session, shell } from "../testing/fakeShell.ts";
import { FakeWindow, isPrevented } from "../testing/fakeWindow.ts";
import { launchShown, launchSignedIn, newestWindow } from "../testing/launchHost.ts";
import { DISCOVERY, SERVER } from "../testing/testHost.ts";

const CLIENT = "app://renderer/index.html";
const POPUP = "messenger-tool-auth";

const open = (window: FakeWindow, url: string, frameName = "") => window.webContents.openHandler?.({ url, frameName });
const stays = (window: FakeWindow, url: string) => isPrevented(window.webContents, "will-navigate", { url });

function adopt(opener: FakeWindow, url: string): FakeWindow {
  const child = new FakeWindow();
  opener.webContents.emit("did-create-window", child, { url });
  return child;
}

describe("navigation", () => {
  test("no window that holds the bridge leaves the client's pages", async () => {
    const { main, bridge } = await launchSignedIn();
    await bridge.setMiniWindowVisible({ visible: true });
    await bridge.openVideoPlayer({ url: "https://chat.example/v.mp4" });
    for (const { options } of FakeWindow.all) {
      expect(options.webPreferences).toMatchObject({ sandbox: true, contextIsolation: true, nodeIntegration: false });
    }
    adopt(main, CLIENT);
    expect(FakeWindow.all).toHaveLength(4);

    for (const window of FakeWindow.all) {
      shell.openExternal.mockClear();
      const targets = [CLIENT, "https://a.example/", "app://other/", "app://renderer/%61pi/x", "file:///etc/passwd"];
      expect(targets.map((url) => stays(window, url))).toEqual([false, true, true, true, true]);
      expect(targets.map((url) => open(window, url)?.action)).toEqual(["allow", "deny", "deny", "deny", "deny"]);
      expect(shell.openExternal.mock.calls).toEqual([["https://a.example/"], ["https://a.example/"]]);
    }
  });

  test("no window can embed a guest page, which could name a preload script of its own", async () => {
    const { bridge } = await launchSignedIn();
    await bridge.setMiniWindowVisible({ visible: true });
    await bridge.openVideoPlayer({ url: "https://chat.example/v.mp4" });
    expect(FakeWindow.all.map(({ options }) => options.webPreferences?.webviewTag)).toEqual([false, false, false]);
  });

  test("signing out and a start without a session empty the pages' caches; a new token does not", async () => {
    const { bridge } = await launchShown();
    const caches = [session.defaultSession, session.fromPartition(MINI_WINDOW_PARTITION)];
    const timesCleared = () => caches.map(({ clearCache }) => clearCache.mock.calls.length);
    for (const token of ["", "first", "second"]) await bridge.setAuthToken(token);
    expect(timesCleared()).toEqual([1, 1]);
    await bridge.setAuthToken("");
    expect(timesCleared()).toEqual([2, 2]);
  });

  test.each([true, false])(
    "the tool sign-in popup stays on secure sites, without a bridge (packaged: %s)",
    async (isPackaged) => {
      const { main, bridge } = await launchShown({ isPackaged });
      const { webPreferences } = open(main, "https://id.example/", POPUP)?.overrideBrowserWindowOptions ?? {};
      expect(webPreferences).toMatchObject({ sandbox: true, contextIsolation: true });
      expect(webPreferences).not.toHaveProperty("preload");

      const popup = adopt(main, "https://id.example/");
      const addresses = {
        "https://next.example/": true,
        "http://127.0.0.1:9/": !isPackaged,
        "http://id.example/": false,
        [CLIENT]: false,
      };
      for (const [url, allowed] of Object.entries(addresses)) {
        expect(open(main, url, POPUP)?.action, url).toBe(allowed ? "allow" : "deny");
        expect([stays(popup, url), isPrevented(popup.webContents, "will-redirect", { url })]).toEqual([
          !allowed,
          !allowed,
        ]);
        expect(open(popup, url, POPUP)?.action).toBe("deny");
      }
      await bridge.setMiniWindowVisible({ visible: true });
      expect(open(newestWindow(), "https://id.example/", POPUP)?.action).toBe("deny");
    },
  );
});

describe("requests of pages", () => {
  const { webRequest } = session.defaultSession;
  const hook = (listener: Mock, details: object) =>
    new Promise((answer) => listener.mock.lastCall?.[0](details, answer));
  const socket = (window: FakeWindow, change = {}) => ({
    url: "wss://chat.example/api/v1/realtime?token=t",
    resourceType: "webSocket",
    webContentsId: window.webContents.id,
    requestHeaders: { origin: "app://renderer" },
    ...change,
  });

  test("the realtime socket goes only from the main window's page to the selected server", async () => {
    const { main } = await launchShown();
    for (const [change, cancel] of [
      [{}, false],
      [{ url: "wss://media.example/rtc", webContentsId: 0 }, false],
      [{ url: "wss://other.example/api/v1/realtime" }, true],
      [{ url: "ws://chat.example/api/v1/realtime" }, true],
      [{ url: "wss://user@chat.example/api/v1/realtime" }, true],
      [{ webContentsId: 0 }, true],
      [{ frame: { url: "https://pay.example/" } }, true],
    ] as const) {
      expect(await hook(webRequest.onBeforeRequest, socket(main, change)), JSON.stringify(change)).toEqual({ cancel });
    }
    expect(await hook(webRequest.onBeforeSendHeaders, socket(main))).toEqual({
      requestHeaders: { origin: SERVER.origin },
    });
  });

  test("the socket is refused when the server is not confirmed, or the page changed during the check", async () => {
    const { main, fetch } = await launchShown({
      files: { "server-selection.json": JSON.stringify({ active: SERVER }) },
    });
    fetch.mockRejectedValueOnce(new Error("offline")).mockImplementationOnce(async () => {
      await main.loadURL("https://other.example/");
      return Response.json(DISCOVERY);
    });
    expect(await hook(webRequest.onBeforeRequest, socket(main))).toEqual({ cancel: true });
    expect(await hook(webRequest.onBeforeRequest, socket(main))).toEqual({ cancel: true });
    expect(fetch).toHaveBeenCalledTimes(2);
  });

  test.each([
    ["https://chat.example/v1/me", "app://renderer", "app://renderer"],
    ["https://cdn.example/a.png", "app://renderer", "own"],
    ["https://chat.example/v1/me", "https://id.example", "own"],
  ])("a call of %s from %s has the origin «%s» on both ways", async (url, initiatorOrigin, origin) => {
    await launchShown();
    const headers = { requestHeaders: { Origin: "own" }, responseHeaders: { "access-control-allow-origin": "own" } };
    const details = { url, initiatorOrigin, ...headers };
    expect(await hook(webRequest.onBeforeSendHeaders, details)).toEqual({ requestHeaders: { Origin: origin } });
    expect(await hook(webRequest.onHeadersReceived, details)).toMatchObject({
      responseHeaders: { "access-control-allow-origin": origin },
    });
  });
});
