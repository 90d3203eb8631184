import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, test, vi } from "vitest";
import { app, dialog, protocol, session } from "../testing/fakeShell.ts";
import { FakeWindow } from "../testing/fakeWindow.ts";
import { bridgeOf, launchHost, launchShown, newestWindow } from "../testing/launchHost.ts";

const RELEASE = {
  isPackaged: true,
  env: { VELMO_DESKTOP_SENTRY_DSN: "https://key@errors.example/1", VELMO_DESKTOP_LIFECYCLE_ENABLED: "1" },
};

test("the data folder is fixed before anything that depends on it, and the window gets its addresses", async () => {
  const { services, bridge } = await launchShown(RELEASE);
  expect(app.setName).toHaveBeenCalledBefore(app.getPath);
  expect(app.setPath).toHaveBeenCalledBefore(services.startCrashClient);
  expect(app.setPath).toHaveBeenCalledBefore(app.requestSingleInstanceLock);
  expect(services.startCrashClient).toHaveBeenCalledBefore(protocol.registerSchemesAsPrivileged);
  expect(bridge).toMatchObject({
    apiBaseUrl: expect.stringMatching(/^http:\/\/127\.0\.0\.1:\d+\/api$/),
    realtimeBaseUrl: "wss://chat.example",
    publicAppUrl: "https://chat.example",
    room: { active: false },
  });
});

test("no Russian letter gets into a header that the shell would throw at", async () => {
  await launchHost();
  expect(app.userAgentFallback).toBe("Mozilla/5.0 Velmo/1.2.3 Chrome/156.0");

  const proceed = vi.fn();
  const { onHeadersReceived } = session.fromPartition("persist:velmo-host-network").webRequest;
  onHeadersReceived.mock.lastCall?.[0]({ responseHeaders: { "Content-Disposition": ["inline; filename=я"] } }, proceed);
  expect(proceed).toHaveBeenCalledWith({ responseHeaders: { "Content-Disposition": ["inline; filename=%D1%8F"] } });
});

test("an installed application shows no page that its environment names", async () => {
  const env = { VELMO_DESKTOP_DEV_SERVER_URL: "http://127.0.0.1:9/" };
  const { main } = await launchShown({ isPackaged: true, env });
  expect(main.loads).toEqual(["app://renderer/index.html"]);
});

test("the shutdown of Windows is a clean end", async () => {
  const { main, folder } = await launchShown({ ...RELEASE, platform: "win32" });
  main.emit("session-end");
  expect(JSON.parse(readFileSync(join(folder, "desktop-lifecycle.json"), "utf8")).state).toBe("clean");
});

test("a second instance quits without touching the first one's files", async () => {
  const { folder } = await launchHost({
    ...RELEASE,
    beforeStart: () => app.requestSingleInstanceLock.mockReturnValue(false),
  });
  expect(app.quit).toHaveBeenCalled();
  expect([FakeWindow.all, readdirSync(folder), app.eventNames()]).toEqual([[], [], []]);
});

test.each([
  ["server-selection.json", "{"],
  ["server-selection.json", "{}"],
])("%s holding «%s» stops the start and is named to the user", async (name, content) => {
  await launchHost({ files: { [name]: content }, beforeStart: () => vi.spyOn(console, "error").mockReturnValue() });
  expect(dialog.showErrorBox).toHaveBeenCalledWith(expect.any(String), expect.stringContaining(name));
  expect(app.exit).toHaveBeenCalledWith(1);
  expect(FakeWindow.all).toEqual([]);
});

describe("deep links", () => {
  const openUrl = (url: string) => app.emit("open-url", { preventDefault() {} }, url);

  test("of a cold start wait for the page, and arrive in order", async () => {
    await launchHost({ argv: ["velmo", "--flag", "velmo://chat/1"] });
    openUrl(" //chat/2 ");
    openUrl(" ");
    const { webContents: page } = newestWindow();
    expect(page.take("deep-link")).toEqual([]);
    newestWindow().finishLoading();
    expect(page.take("deep-link")).toEqual([{ url: "velmo://chat/1" }, { url: "velmo://chat/2" }]);
  });

  test("go to the main window's read of the state, once, and to no other window's", async () => {
    await launchHost({ argv: ["velmo://chat/1"] });
    const main = newestWindow();
    await bridgeOf(main).setMiniWindowVisible({ visible: true });
    expect(await bridgeOf(newestWindow()).getState()).toMatchObject({ miniMode: true, pendingDeepLinks: [] });
    expect(await bridgeOf(main).getState()).toMatchObject({ miniMode: false, pendingDeepLinks: ["velmo://chat/1"] });
    expect(main.finishLoading().webContents.take("deep-link")).toEqual([]);
  });

  test("of a second instance bring the window out of the tray, and outlast a crash of its page", async () => {
    const { main } = await launchShown();
    main.close();
    app.emit("second-instance", {}, ["velmo", "velmo://chat/3"]);
    expect([main.visible, main.webContents.take("deep-link")]).toEqual([true, [{ url: "velmo://chat/3" }]]);

    main.crash();
    openUrl("velmo://chat/4");
    vi.advanceTimersByTime(250);
    expect(main.finishLoading().webContents.take("deep-link")).toEqual([{ url: "velmo://chat/4" }]);
  });
});
