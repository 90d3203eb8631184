import { describe, expect, test, vi } from "vitest";
import { desktopCapturer, ipcMain, session, systemPreferences } from "../testing/fakeShell.ts";
import { FakeWindow } from "../testing/fakeWindow.ts";
import { CALL, launchShown, launchSignedIn, newestWindow } from "../testing/launchHost.ts";

describe("permissions", () => {
  const CLIENT = "app://renderer/index.html";
  const LOOPBACK = ["local-network", "local-network-access", "loopback-network"];
  const ALL = ["media", "display-capture", "fullscreen", ...LOOPBACK, "notifications", "geolocation", "clipboard-read"];

  function request(window: FakeWindow, permission: string, details: object, where = session.defaultSession) {
    const handler = where.setPermissionRequestHandler.mock.lastCall?.[0];
    return new Promise((answer) => handler(window.webContents, permission, answer, details));
  }

  /** Checks and requests, in both sessions, must all agree. */
  async function granted(window: FakeWindow, requestingUrl: string): Promise<string[]> {
    const names = [];
    for (const name of ALL) {
      const answers = new Set();
      for (const where of [session.defaultSession, session.fromPartition("velmo-call-mini")]) {
        answers.add(
          where.setPermissionCheckHandler.mock.lastCall?.[0](window.webContents, name, "", { requestingUrl }),
        );
        answers.add(await request(window, name, { requestingUrl }, where));
      }
      expect(answers.size, name).toBe(1);
      if (answers.has(true)) names.push(name);
    }
    return names;
  }

  test("the client may capture, go full screen and reach its bridge; foreign pages and frames may not reach it", async () => {
    const { main } = await launchShown();
    expect(await granted(main, CLIENT)).toEqual(["media", "display-capture", "fullscreen", ...LOOPBACK]);
    expect(await granted(main, "https://pay.example/")).toEqual(["media", "display-capture", "fullscreen"]);
    await main.loadURL("https://localhost.other.example/");
    expect(await granted(main, "http://127.0.0.1:9/")).toEqual([]);
  });

  test("a room computer without consent captures nothing, but still reaches its bridge", async () => {
    const { main } = await launchShown({ files: { "room-mode.json": '{"active":true}' } });
    expect(await granted(main, CLIENT)).toEqual(["fullscreen", ...LOOPBACK]);
  });

  test("a room computer's consent may end while macOS still asks", async () => {
    const { main, bridge, fetch } = await launchShown({
      platform: "darwin",
      files: { "room-mode.json": '{"active":true}' },
    });
    fetch.mockImplementation(async () => Response.json({ approved: true }));
    systemPreferences.getMediaAccessStatus.mockReturnValue("not-determined");
    const ask = () => request(main, "media", { requestingUrl: CLIENT, mediaTypes: ["audio"] });
    await bridge.room.request("preview", { approvalId: "1" });
    systemPreferences.askForMediaAccess.mockResolvedValue(true);
    expect(await ask()).toBe(true);
    systemPreferences.askForMediaAccess.mockImplementation(async () => {
      await bridge.room.request("stop-preview");
      return true;
    });
    expect(await ask()).toBe(false);
  });

  test("macOS is asked for just the devices that are wanted, and never for the screen", async () => {
    const { main, bridge } = await launchShown({ platform: "darwin" });
    systemPreferences.getMediaAccessStatus.mockReturnValue("not-determined");
    systemPreferences.askForMediaAccess.mockImplementation(async (device) => device === "microphone");
    expect(await request(main, "media", { requestingUrl: CLIENT, mediaTypes: ["audio"] })).toBe(true);
    expect(await request(main, "media", { requestingUrl: CLIENT, mediaTypes: [] })).toBe(false);
    expect(await bridge.ensureMediaAccess({ camera: true, screen: true })).toMatchObject({
      camera: "denied",
      microphone: "not-requested",
      screen: "not-determined",
      screenPermissionMessage: expect.stringContaining("Разрешите запись экрана"),
    });
    expect(systemPreferences.askForMediaAccess.mock.calls.flat()).toEqual(["microphone", "camera", "camera"]);
  });
});

describe("screen capture", () => {
  const SOURCES = ["screen:1", "window:5"].map((id) => ({
    id,
    name: id,
    display_id: "1",
    appIcon: null,
    thumbnail: null,
  }));

  async function launch() {
    const launched = await launchSignedIn();
    desktopCapturer.getSources.mockResolvedValue(SOURCES);
    await launched.bridge.updateTrayState({ callPresence: CALL });
    return launched;
  }

  /** The id of the source that the page gets, or null. `atPicker` plays the user, should a picker open. */
  async function capture(atPicker: (picker: FakeWindow) => void = (picker) => picker.close()) {
    const windows = FakeWindow.all.length;
    const handler = session.defaultSession.setDisplayMediaRequestHandler.mock.lastCall?.[0];
    const streams = new Promise<{ video: { id: string } } | null>((answer) => handler({}, answer));
    await vi.advanceTimersByTimeAsync(0);
    if (FakeWindow.all.length > windows) atPicker(newestWindow());
    return (await streams)?.video.id ?? null;
  }

  const pickerChannels = () => ipcMain.eventNames().filter((name) => String(name).includes("screen-source-selected"));
  function answer({ webContents: sender }: FakeWindow, id: string) {
    for (const channel of pickerChannels()) ipcMain.emit(channel, { sender, senderFrame: sender.mainFrame }, { id });
  }

  test("a source set in advance serves one request; the next asks the user, and only the picker can answer", async () => {
    const { main, bridge } = await launch();
    await bridge.setScreenSource(" window:5 ");
    expect(await capture()).toBe("window:5");
    const chosen = await capture((picker) => {
      answer(main, "window:5");
      answer(picker.finishLoading(), "screen:1");
    });
    expect([chosen, FakeWindow.getAllWindows(), pickerChannels()]).toEqual(["screen:1", [main], []]);
  });

  test("the picker belongs to the main window only while that is in sight", async () => {
    const { main } = await launch();
    await capture();
    expect(newestWindow().options.parent).toBe(main);
    main.close();
    await capture();
    expect(newestWindow().options.parent).toBeUndefined();
  });

  test("a picker that is closed, crashes or never loads, and a failed or empty list, all give no picture", async () => {
    const { main } = await launch();
    expect(await capture()).toBeNull();
    expect(await capture((picker) => picker.crash())).toBeNull();
    expect(await capture(() => vi.advanceTimersByTime(15_000))).toBeNull();
    desktopCapturer.getSources.mockRejectedValueOnce(new Error("denied")).mockResolvedValueOnce([]);
    expect([await capture(), await capture()]).toEqual([null, null]);
    expect([FakeWindow.all.length, FakeWindow.getAllWindows()]).toEqual([4, [main]]);
  });

  test("an open picker closes when the share is given up, and with a sign-out", async () => {
    const { main, bridge } = await launch();
    expect(await capture(() => bridge.clearScreenShareRecoverySource())).toBeNull();
    expect(await capture(() => bridge.setAuthToken(""))).toBeNull();
    expect(FakeWindow.getAllWindows()).toEqual([main]);
  });

  test("a share is recovered without asking only in the same call, on a source that still exists", async () => {
    const { bridge } = await launch();
    async function recovered(meanwhile: () => unknown) {
      await bridge.setScreenSource("window:5");
      await capture();
      await meanwhile();
      return [(await bridge.prepareScreenShareRecovery()).available, await capture()];
    }
    const refused = [false, null];
    const stopWhileListing = async () => bridge.clearScreenShareRecoverySource().then(() => SOURCES);
    expect(await recovered(() => {})).toEqual([true, "window:5"]);
    expect(await recovered(() => desktopCapturer.getSources.mockResolvedValueOnce(SOURCES.slice(0, 1)))).toEqual(
      refused,
    );
    expect(await recovered(() => desktopCapturer.getSources.mockImplementationOnce(stopWhileListing))).toEqual(refused);
    expect(await recovered(() => bridge.updateTrayState({ callPresence: { ...CALL, sessionId: "43" } }))).toEqual(
      refused,
    );
  });
});
