import { describe, expect, test, vi } from "vitest";
import { app } from "../testing/fakeShell.ts";
import { FakeWindow } from "../testing/fakeWindow.ts";
import { bridgeOf, CALL, launchSignedIn, newestWindow } from "../testing/launchHost.ts";

/** A call, with the main window in the tray. */
async function callOutOfSight(callPresence = CALL) {
  const launched = await launchSignedIn();
  await launched.bridge.updateTrayState({ callPresence });
  expect(FakeWindow.all).toHaveLength(1);
  launched.main.close();
  return { ...launched, mini: newestWindow().finishLoading() };
}

describe("the compact window", () => {
  test("shows a call without taking the focus, and hands back to the main window when the call ends", async () => {
    const { main, mini, bridge } = await callOutOfSight();
    expect([mini.visible, mini.loads]).toEqual([true, ["app://renderer/index.html?desktopMiniCall=1"]]);
    expect(mini.focus).not.toHaveBeenCalled();
    expect(mini.webContents.take("call-presence")).toEqual([{ callPresence: CALL }]);

    await bridge.updateTrayState({ callPresence: null });
    vi.advanceTimersByTime(0);
    expect([mini.isDestroyed(), main.visible]).toEqual([true, true]);
  });

  test("goes by itself after a call that was never answered, and leaves the main window in the tray", async () => {
    const { main, mini, bridge } = await callOutOfSight({ ...CALL, joined: false, incoming: true });
    await bridge.updateTrayState({ callPresence: null });
    vi.advanceTimersByTime(120);
    expect([mini.isDestroyed(), main.visible]).toEqual([true, false]);
  });

  test("stays when a minimised main window comes back; closed, it hides and is destroyed only later", async () => {
    const { main, bridge } = await launchSignedIn();
    await bridge.updateTrayState({ callPresence: CALL });
    main.minimize();
    const mini = newestWindow().finishLoading();
    await bridge.focusWindow();
    expect([main.minimized, mini.visible]).toEqual([false, true]);

    await bridge.setMiniWindowVisible({ visible: true, pin: true });
    mini.close();
    expect(main.webContents.take("mini-window").at(-1)).toEqual({ visible: false, pinned: false });
    vi.advanceTimersByTime(29_999);
    expect(mini.isDestroyed()).toBe(false);
    vi.advanceTimersByTime(1);
    expect(mini.isDestroyed()).toBe(true);
  });

  test("leaves the keyboard to a main window that stays, and takes it from one that goes", async () => {
    const { bridge } = await launchSignedIn();
    await bridge.updateTrayState({ callPresence: CALL });
    await bridge.setMiniWindowVisible({ visible: true, pin: true, hideMain: false });
    const mini = newestWindow();
    expect([mini.visible, mini.focus.mock.calls.length]).toEqual([true, 0]);
    await bridge.setMiniWindowVisible({ visible: false });
    await bridge.setMiniWindowVisible({ visible: true, pin: true, hideMain: true });
    expect(mini.focus).toHaveBeenCalledOnce();
  });

  test("gives way to the video player, and never leaves the user without a window", async () => {
    const { main, mini, bridge } = await callOutOfSight();
    await bridge.openVideoPlayer({ url: "video" });
    const player = newestWindow().finishLoading();
    expect(mini.visible).toBe(false);
    player.close();
    expect(mini.visible).toBe(true);
    await bridgeOf(mini).setMiniWindowVisible({ visible: false });
    expect([mini.visible, main.visible]).toEqual([false, true]);
  });

  test("is all that remains when macOS hides the application during a call", async () => {
    const { main, bridge } = await launchSignedIn({ platform: "darwin" });
    await bridge.updateTrayState({ callPresence: CALL });
    app.isHidden.mockReturnValue(true);
    app.emit("did-resign-active");
    vi.advanceTimersByTime(0);
    expect([main.visible, newestWindow().visible, app.show.mock.calls.length]).toEqual([false, true, 1]);
  });

  test("keeps the hidden main page drawing only while it shows a joined call", async () => {
    const { main, mini, bridge } = await callOutOfSight();
    const ticks = () => {
      vi.advanceTimersByTime(670);
      return main.webContents.take("call-frame-tick").length;
    };
    expect(ticks()).toBe(10);
    await bridge.updateTrayState({ callPresence: { ...CALL, joined: false } });
    expect(ticks()).toBe(0);
    await bridge.updateTrayState({ callPresence: CALL });
    expect(ticks()).toBe(10);
    mini.close();
    expect(ticks()).toBe(0);
  });
});

describe("a page that fails", () => {
  function reloadDelay(mini: FakeWindow): number {
    const [loads, start] = [mini.loads.length, Date.now()];
    while (!mini.isDestroyed() && mini.loads.length === loads) vi.advanceTimersToNextTimer();
    return Date.now() - start;
  }
  function crash(mini: FakeWindow): number {
    mini.finishLoading().crash();
    return reloadDelay(mini);
  }

  test("is reloaded three times with growing delays, then the main window takes over", async () => {
    const { main, mini } = await callOutOfSight();
    expect([crash(mini), crash(mini), crash(mini), crash(mini)]).toEqual([250, 1000, 4000, 0]);
    expect([mini.isDestroyed(), main.visible]).toEqual([true, true]);
  });

  test("gets its attempts back after a quiet minute; a load that hangs or fails counts, a superseded one does not", async () => {
    const { mini } = await callOutOfSight();
    expect([crash(mini), reloadDelay(mini)]).toEqual([250, 15_000 + 1000]);
    mini.finishLoading().webContents.emit("did-fail-load", {}, -3, "", "", true);
    vi.advanceTimersByTime(60_000);
    mini.webContents.emit("did-fail-load", {}, -2, "", "", true);
    expect(reloadDelay(mini.finishLoading())).toBe(250);
  });

  test("while hidden takes its window with it, and the next show makes a new one", async () => {
    const { mini, bridge } = await callOutOfSight();
    mini.close();
    expect([crash(mini), mini.isDestroyed()]).toEqual([0, true]);
    await bridge.setMiniWindowVisible({ visible: true });
    expect(newestWindow()).toMatchObject({ visible: true, loads: mini.loads });
  });
});
