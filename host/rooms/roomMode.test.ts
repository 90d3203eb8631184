import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { app, dialog, Menu, powerMonitor, safeStorage, session } from "../testing/fakeShell.ts";
import { bridgeOf, CALL, launchShown, launchSignedIn } from "../testing/launchHost.ts";
import { SERVER } from "../testing/testHost.ts";

const ROOM_MODE = { "room-mode.json": '{"active":true}' };
const STORE = "room-profile/room.bin";

const isEnabled = (enabled: boolean) => async () => Response.json({ enabled });
const lastApplicationMenu = () =>
  Menu.setApplicationMenu.mock.lastCall?.[0].items.at(-1) as { label: string; submenu: { click(): void }[] };
const modeIn = (folder: string) => JSON.parse(readFileSync(join(folder, "room-mode.json"), "utf8")) as unknown;

test("entering ends the personal sign-in, clears what pages kept, and starts again as a room without a crash report", async () => {
  const launched = await launchSignedIn({ isPackaged: true, env: { VELMO_DESKTOP_LIFECYCLE_ENABLED: "1" } });
  launched.fetch.mockImplementation(isEnabled(true));
  expect(lastApplicationMenu()).toMatchObject({ label: "Переговорная" });
  const { clearStorageData } = session.defaultSession;
  clearStorageData.mockRejectedValueOnce(new Error("busy"));
  await expect(launched.bridge.room.request("enter")).rejects.toThrow("room_unavailable");
  expect(app.relaunch).not.toHaveBeenCalled();
  await launched.bridge.room.request("enter");
  expect(clearStorageData).toHaveBeenCalledTimes(2);
  expect(modeIn(launched.folder)).toEqual({ active: true });
  expect(existsSync(join(launched.folder, "auth-session.bin"))).toBe(false);
  expect(readFileSync(join(launched.folder, "desktop-lifecycle.json"), "utf8")).toContain('"clean"');
  expect(app.relaunch).toHaveBeenCalledOnce();
});

test.each<[reason: string, code: string, prepare: (launched: Awaited<ReturnType<typeof launchSignedIn>>) => unknown]>([
  ["there is a call", "room_unavailable", ({ bridge }) => bridge.updateTrayState({ callPresence: CALL })],
  [
    "the password store is locked",
    "secure_storage_unavailable",
    ({ fetch }) => {
      safeStorage.isEncryptionAvailable.mockReturnValue(false);
      fetch.mockRejectedValue(new Error("must not be asked"));
    },
  ],
  ["the server has no rooms", "room_mode_disabled", ({ fetch }) => fetch.mockImplementation(isEnabled(false))],
  [
    "a call begins while the server is asked",
    "room_unavailable",
    ({ fetch, bridge }) =>
      fetch.mockImplementation(async () => {
        await bridge.updateTrayState({ callPresence: CALL });
        return Response.json({ enabled: true });
      }),
  ],
])("a computer stays personal when %s", async (_reason, code, prepare) => {
  const launched = await launchSignedIn();
  await prepare(launched);
  await expect(launched.bridge.room.request("enter")).rejects.toThrow(new RegExp(`${code}$`));
  lastApplicationMenu().submenu[0]?.click();
  const refusal = expect.objectContaining({ message: expect.stringMatching(/^Режим переговорной недоступен/) });
  await vi.waitFor(() => expect(dialog.showMessageBox).toHaveBeenLastCalledWith(refusal), 10_000);
  expect(existsSync(join(launched.folder, "auth-session.bin"))).toBe(true);
  expect(app.relaunch).not.toHaveBeenCalled();
});

test("whoever declines in the menu keeps the computer, its drafts and the sign-in", async () => {
  const launched = await launchSignedIn();
  launched.fetch.mockImplementation(isEnabled(true));
  dialog.showMessageBox.mockResolvedValueOnce({ response: 1 });
  lastApplicationMenu().submenu[0]?.click();
  await vi.advanceTimersByTimeAsync(1000);
  expect(existsSync(join(launched.folder, "auth-session.bin"))).toBe(true);
  expect(app.relaunch).not.toHaveBeenCalled();
});

test.each([
  ["", {}, false],
  ["{", { [STORE]: "" }, true],
  ['{"active":"true"}', { [STORE]: "" }, false],
])("a mode file holding «%s» never keeps the computer from starting", async (content, files, isRoom) => {
  const { bridge } = await launchShown({ files: { "room-mode.json": content, ...files } });
  expect(bridge.room.active).toBe(isRoom);
});

test.each([
  ["unreadable", "rubbish"],
  ["incomplete", storedText({ version: 1, origin: SERVER.origin, instanceId: "", value: { roomId: "baikal" } })],
])("a room whose settings are %s says so and can still leave, unless they are only locked", async (_, content) => {
  const { bridge, folder, main } = await launchShown({ files: { ...ROOM_MODE, [STORE]: content } });
  expect(await bridge.room.request("state")).toMatchObject({ storageError: "room_storage_unavailable" });
  powerMonitor.emit("lock-screen");
  expect(main.webContents.take("room-mode").at(-1)).toMatchObject({ accepted: false, enrolled: true });
  safeStorage.isEncryptionAvailable.mockReturnValue(false);
  await expect(bridge.room.request("exit-unenrolled")).rejects.toThrow("secure_storage_unavailable");
  safeStorage.isEncryptionAvailable.mockReturnValue(true);
  await bridge.room.request("exit-unenrolled");
  expect([modeIn(folder), existsSync(join(folder, STORE))]).toEqual([{ active: false }, false]);
  expect(app.relaunch).toHaveBeenCalledOnce();
});

/** As the fake password store encrypts it. */
function storedText(envelope: object): string {
  return String(safeStorage.encryptString(JSON.stringify(envelope)));
}

test("a page that has died comes back by itself", async () => {
  const { main } = await launchShown({ files: ROOM_MODE });
  main.crash();
  vi.advanceTimersByTime(2000);
  expect(main.loads).toHaveLength(2);
});

test("only the room's own page is heard, and only in measure", async () => {
  const { bridge, main } = await launchShown({ files: ROOM_MODE });
  const frame = bridgeOf(main, { url: "app://renderer/index.html" });
  await expect(frame.room.request("capabilities")).rejects.toThrow("untrusted_room_request");
  await expect(bridge.room.request("observe", { health_code: "x".repeat(66_000) })).rejects.toThrow("invalid_command");
  await expect(bridge.room.request("constructor")).rejects.toThrow("invalid_command");
  expect(await bridge.room.request("displays")).toEqual([
    { id: "1", name: "1920 × 1080" },
    { id: "2", name: "1920 × 1080" },
  ]);
});
