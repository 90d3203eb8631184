import type { MenuItemConstructorOptions } from "electron";
import { expect, test, vi } from "vitest";
import type { UpdateReport } from "../services/services.ts";
import { app, dialog, Menu } from "../testing/fakeShell.ts";
import { launchShown } from "../testing/launchHost.ts";

async function launchRelease(platform: NodeJS.Platform = "linux") {
  const launched = await launchShown({ platform, isPackaged: true });
  const report = (sent: UpdateReport) => {
    launched.services.openUpdateClient.mock.lastCall?.[0].onReport(sent);
    return launched.main.webContents.take("updater").at(-1);
  };
  return { ...launched, report };
}

test.each([
  [
    { isPackaged: true, env: { VELMO_DESKTOP_UPDATES_DISABLED: "1" } },
    "Updater disabled for this appliance build (manual).",
  ],
  [{ isPackaged: false }, "Updater skipped in development (manual)."],
])("%o never asks for an update", async (options, message) => {
  const { bridge, updateClient } = await launchShown(options);
  vi.advanceTimersByTime(900_000);
  expect(await bridge.checkForUpdates()).toMatchObject({ status: "idle", message });
  expect(updateClient.check).not.toHaveBeenCalled();
});

test("the windows follow a download, and a failed check neither loses the version nor stops the checks", async () => {
  const { bridge, report, updateClient } = await launchRelease();
  report({ kind: "available", version: "2.0.0" });
  const progress = (percent?: number) => report({ kind: "progress", progress: { percent } });
  expect(progress(55.6)).toMatchObject({ downloadPercent: 56, message: "Downloading update… 56%", version: "2.0.0" });
  expect(progress()).toMatchObject({ downloadPercent: 56 });
  expect(progress(100.6)).toMatchObject({ downloadPercent: 100, readyToRestart: false });
  expect(report({ kind: "downloaded", version: "2.0.0" })).toMatchObject({ readyToRestart: true, extra: null });
  vi.advanceTimersByTime(900_000);
  expect(updateClient.check, "the button for the restart stays").toHaveBeenCalledOnce();

  updateClient.check.mockRejectedValueOnce(new Error("offline"));
  expect(await bridge.checkForUpdates()).toMatchObject({
    errorMessage: "offline",
    readyToRestart: false,
    version: "2.0.0",
  });
  vi.advanceTimersByTime(900_000);
  expect(updateClient.check).toHaveBeenCalledTimes(3);
});

test.each<[RegExp, UpdateReport | null, isPackaged?: boolean]>([
  [/^Установлена последняя версия/, { kind: "not-available" }],
  [/^Загружаем обновление 2\.0\.0/, { kind: "available", version: "2.0.0" }],
  [/^Не удалось проверить обновления/, null],
  [/^Эта сборка не обновляется сама/, null, false],
])("whoever asks in the menu is told: %s", async (message, report, isPackaged = true) => {
  const { services, updateClient } = await launchShown({ isPackaged });
  updateClient.check.mockImplementation(async () => {
    if (!report) throw new Error("offline");
    services.openUpdateClient.mock.lastCall?.[0].onReport(report);
  });
  const menu = Menu.setApplicationMenu.mock.lastCall?.[0].items[0] as { submenu: MenuItemConstructorOptions[] };
  (menu.submenu.find(({ label }) => label === "Проверить обновления") as { click(): void }).click();
  const told = expect.objectContaining({ message: expect.stringMatching(message) });
  await vi.waitFor(() => expect(dialog.showMessageBox).toHaveBeenLastCalledWith(told), 10_000);
});

test("on Windows the install finds no window open, and the process ends even if the installer lets it live", async () => {
  const { main, bridge, report, updateClient } = await launchRelease("win32");
  expect([await bridge.quitAndInstallUpdate(), main.isDestroyed()]).toEqual([{ ok: false }, false]);

  report({ kind: "downloaded", version: "2.0.0" });
  updateClient.quitAndInstall.mockImplementation(() => expect(main.isDestroyed()).toBe(true));
  await bridge.quitAndInstallUpdate();
  vi.advanceTimersByTime(1000);
  expect([app.quit.mock.calls.length, app.exit.mock.calls]).toEqual([1, []]);
  vi.advanceTimersByTime(2500);
  expect(app.exit).toHaveBeenCalledWith(0);
});

test("after a failed install on macOS the application works on, at the address its pages know", async () => {
  const { main, bridge, report } = await launchRelease("darwin");
  report({ kind: "downloaded", version: "2.0.0" });
  await bridge.quitAndInstallUpdate();
  vi.advanceTimersByTime(10_000);
  vi.useRealTimers();
  const preflight = () => fetch(bridge.apiBaseUrl, { method: "OPTIONS" }).then(({ status }) => status, String);
  expect(await preflight()).not.toBe(204);

  report({ kind: "error", error: new Error("Code signature did not pass validation") });
  await expect.poll(preflight).toBe(204);
  main.close();
  expect([main.isDestroyed(), app.exit.mock.calls]).toEqual([false, []]);
});
