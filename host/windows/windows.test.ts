import { readFileSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, test, vi } from "vitest";
import { app, BrowserWindow, Menu, screen } from "../testing/fakeShell.ts";
import { FakeWindow, isPrevented } from "../testing/fakeWindow.ts";
import { bridgeOf, launchHost, launchShown, launchSignedIn, newestWindow } from "../testing/launchHost.ts";

test("a window that never paints while hidden is shown once it has loaded, and only that once", async () => {
  const { bridge } = await launchSignedIn();
  await bridge.openVideoPlayer({ url: "https://chat.example/v.mp4" });
  const player = newestWindow();
  await launchHost();
  for (const window of [player, newestWindow()]) {
    expect(window.isVisible()).toBe(false);
    window.webContents.emit("did-finish-load");
    expect(window.isVisible()).toBe(true);
    window.hide();
    expect(window.finishLoading().isVisible()).toBe(false);
  }
});

describe("the main window", () => {
  test("goes into the tray when closed, and closes for good only when the host quits", async () => {
    const { main, bridge } = await launchShown();
    expect(await bridge.closeCurrentWindow()).toEqual({ ok: false });
    main.close();
    expect(main.isVisible()).toBe(false);
    expect(main.webContents.take("lifecycle")).toEqual([{ kind: "hide" }, { kind: "window-hidden" }]);

    await bridge.focusWindow();
    expect(main.isVisible()).toBe(true);
    app.emit("before-quit");
    main.close();
    expect(main.isDestroyed()).toBe(true);
    // The second reveal is still due, and must find that its window is gone.
    vi.advanceTimersByTime(120);
  });

  test("keeps an unsaved form from a reload, but nothing holds up a quit or the end of another window", async () => {
    const { main } = await launchShown();
    const popup = new BrowserWindow();
    const canLeave = () => [main, popup].map(({ webContents }) => isPrevented(webContents, "will-prevent-unload"));
    expect(canLeave()).toEqual([false, true]);
    app.emit("before-quit");
    expect(canLeave()).toEqual([true, true]);
  });

  test("comes out of the tray in sight, though the display that it stood on has gone", async () => {
    const { main, bridge } = await launchShown();
    main.close();
    main.bounds = { x: 4000, y: 100, width: 1480, height: 960 };
    await bridge.focusWindow();
    expect(main.bounds).toEqual({ x: 2360, y: 100, width: 1480, height: 960 });
  });

  test("opens where the last run left it, as large as it was, and in sight", async () => {
    const restarted = async (x: number) => {
      const { main, folder } = await launchShown();
      main.bounds = { x, y: 40, width: 1200, height: 800 };
      main.maximize();
      main.close();
      const place = readFileSync(join(folder, "main-window.json"), "utf8");
      return (await launchShown({ files: { "main-window.json": place } })).main;
    };
    expect(await restarted(2000)).toMatchObject({ maximized: true, bounds: { x: 2000, y: 40, width: 1200 } });
    expect(await restarted(5000)).toMatchObject({ maximized: true, bounds: { x: 2640, y: 40, width: 1200 } });
  });

  test("fits on a small laptop, whatever the last run has left", async () => {
    const workArea = { x: 0, y: 0, width: 1280, height: 680 };
    const display = Object.assign({}, screen.getPrimaryDisplay(), { workArea });
    const beforeStart = () => vi.spyOn(screen, "getDisplayMatching").mockReturnValue(display);
    for (const place of ['{"bounds":{"x":200,"y":100,"width":1480,"height":960}}', "damaged"]) {
      const { main } = await launchShown({ files: { "main-window.json": place }, beforeStart });
      expect(main.bounds).toEqual(workArea);
      expect(main.setMinimumSize).toHaveBeenLastCalledWith(1100, 680);
    }
  });

  test("leaves half of the screen to the window of a second person", async () => {
    const left = (await launchShown({ env: { VELMO_DESKTOP_SEAT: "1/2" } })).main.bounds;
    const right = (await launchShown({ env: { VELMO_DESKTOP_SEAT: "2/2" } })).main.bounds;
    expect(left.x + left.width).toBeLessThan(right.x);
    expect(right.x + right.width).toBeLessThanOrEqual(1920);
  });

  test("reloads a crashed page, but not one that keeps crashing", async () => {
    const { main } = await launchShown();
    for (let crash = 0; crash < 5; crash++) {
      main.crash();
      vi.advanceTimersByTime(1000);
    }
    expect(main.loads).toHaveLength(1 + 3);
  });

  test("gets its bounds back after full screen, unless it has gone in again meanwhile", async () => {
    const { main, bridge } = await launchShown();
    const [before, display] = [main.bounds, { x: 0, y: 0, width: 1920, height: 1080 }];
    async function roundTrip() {
      expect(await bridge.toggleWindowFullscreen()).toEqual({ ok: true, fullScreen: true });
      Object.assign(main, { bounds: display, maximized: false });
      await bridge.setWindowFullscreen(false);
    }
    await roundTrip();
    vi.advanceTimersByTime(250);
    expect(main.bounds).toEqual(before);

    main.maximize();
    await roundTrip();
    vi.advanceTimersByTime(250);
    expect(main.maximized).toBe(true);

    await roundTrip();
    main.webContents.emit("enter-html-full-screen");
    vi.advanceTimersByTime(250);
    expect(main).toMatchObject({ fullScreen: true, maximized: false });
  });

  test("on macOS changes from the native full screen to the simple one", async () => {
    const { main, bridge } = await launchShown({ platform: "darwin" });
    main.setFullScreen(true);
    expect(await bridge.setWindowFullscreen(true)).toEqual({ ok: true, fullScreen: true });
    expect(main).toMatchObject({ fullScreen: false, simpleFullScreen: true });
  });

  test("on macOS leaves its full-screen desktop before it goes into the tray", async () => {
    const { main } = await launchShown({ platform: "darwin" });
    main.setFullScreen(true);
    main.close();
    expect(main).toMatchObject({ fullScreen: false, visible: false });
  });
});

test("the video player opens on the asking window's display, is reused, and stays where it plays", async () => {
  const { main, bridge } = await launchSignedIn();
  expect(await bridge.openVideoPlayer({ filename: "без адреса" })).toEqual({ ok: false });
  main.bounds = { ...main.bounds, x: 2000 };
  await bridge.openVideoPlayer({ url: "first" });
  const player = newestWindow().finishLoading();
  expect(player).toMatchObject({ visible: true, fullScreen: true, bounds: { x: 1920 } });

  main.bounds = { ...main.bounds, x: 0 };
  await bridge.openVideoPlayer({ url: "second", volume: 1.7, playbackRate: 10, currentTime: -5 });
  expect([FakeWindow.all.length, player.loads.length, player.bounds.x]).toEqual([2, 2, 1920]);
  const payload = await bridgeOf(player).getVideoPlayerPayload();
  expect(payload).toEqual({ url: "second", filename: "", currentTime: 0, muted: false, volume: 1, playbackRate: 4 });

  await bridgeOf(player).closeCurrentWindow();
  expect(player.isDestroyed()).toBe(true);
});

test("a right click offers what the text field can do, and nothing outside a field", async () => {
  const { main } = await launchShown();
  const editFlags = {
    canPaste: true,
    canSelectAll: true,
    canCut: false,
    canCopy: false,
    canUndo: false,
    canRedo: false,
  };
  Menu.buildFromTemplate.mockClear();
  const formControlType = "text-area";
  for (const isEditable of [false, true]) {
    main.webContents.emit("context-menu", {}, { isEditable, formControlType, editFlags });
  }
  const offered = Menu.buildFromTemplate.mock.calls.map(([items]) =>
    items.flatMap(({ enabled, role }) => (enabled ? [role] : [])),
  );
  expect(offered).toEqual([["paste", "pasteAndMatchStyle", "selectAll"]]);
});
