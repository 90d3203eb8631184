import { mkdirSync, readFileSync, rmdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { app, safeStorage } from "../testing/fakeShell.ts";
import { launchShown, SESSION } from "../testing/launchHost.ts";
import { DISCOVERY, SERVER } from "../testing/testHost.ts";

const SIGN_OUT_FIRST = "Сначала выйдите из текущего аккаунта.";
const others = Array.from({ length: 11 }, (_, index) => ({ ...SERVER, origin: `https://s${index}.example` }));

async function launch(preferences?: object) {
  const launched = await launchShown(
    preferences && { files: { "server-selection.json": JSON.stringify(preferences) } },
  );
  launched.fetch.mockImplementation(async () => Response.json(DISCOVERY));
  const file = join(launched.folder, "server-selection.json");
  return { ...launched, file, saved: () => JSON.parse(readFileSync(file, "utf8")) };
}

test("a selected server moves to the front of at most ten, and the host restarts with the old profile sealed", async () => {
  const { bridge, saved } = await launch({ active: null, remembered: others.toSpliced(3, 0, SERVER) });
  await bridge.selectServer(await bridge.probeServer("chat.example"));
  expect(saved()).toEqual({ active: SERVER, remembered: [SERVER, ...others.slice(0, 9)] });
  expect(app.relaunch).toHaveBeenCalledBefore(app.exit);
  expect(bridge.writeSession(SESSION)).toEqual({ error: "Untrusted session request" });
  expect(await bridge.setAuthToken("late")).toEqual({ ok: false });
});

test("going back to the default server keeps the remembered ones", async () => {
  const { bridge, saved } = await launch({ active: SERVER, remembered: [SERVER] });
  await bridge.selectServer(null);
  expect(saved()).toEqual({ active: null, remembered: [SERVER] });
});

test("a selection that fails changes nothing, and signing in still works", async () => {
  const { bridge, fetch, file } = await launch();
  const replaced = { ...SERVER, instanceId: "11111111-1111-1111-1111-111111111111" };
  await expect(bridge.selectServer(replaced)).rejects.toThrow("Сервер изменился. Проверьте адрес заново.");

  fetch.mockImplementationOnce(async () => {
    bridge.writeSession(SESSION);
    return Response.json(DISCOVERY);
  });
  await expect(bridge.selectServer(SERVER)).rejects.toThrow(SIGN_OUT_FIRST);
  await expect(bridge.selectServer(null)).rejects.toThrow(SIGN_OUT_FIRST);

  bridge.writeSession(null);
  mkdirSync(file);
  await expect(bridge.selectServer(SERVER)).rejects.toThrow();
  expect(app.relaunch).not.toHaveBeenCalled();
  expect(bridge.writeSession(SESSION)).toEqual({ ok: true });
});

test("a session that can't be decrypted any more holds nobody back, but one that can't be reached does", async () => {
  const { bridge, folder, saved } = await launch();
  const sessionFile = join(folder, "auth-session.bin");
  mkdirSync(sessionFile);
  await expect(bridge.selectServer(SERVER)).rejects.toThrow();
  rmdirSync(sessionFile);
  writeFileSync(sessionFile, "written with a key that was reset");
  safeStorage.isEncryptionAvailable.mockReturnValueOnce(false);
  await expect(bridge.selectServer(SERVER)).rejects.toThrow("Разблокируйте системное хранилище паролей.");
  await bridge.selectServer(SERVER);
  expect(saved()).toMatchObject({ active: SERVER });
});
