import { readdirSync, readFileSync, statSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { SERVER, temporaryFolder } from "../testing/testHost.ts";
import { createSessionStore } from "./sessionStore.ts";

const SESSION = { accessToken: "access", refreshToken: "refresh", user: { id: "anna" }, device: { theme: "dark" } };

function stores() {
  const folder = temporaryFolder();
  const file = join(folder, "auth-session.bin");
  const open = (change = {}, storage = {}) =>
    createSessionStore({
      file,
      origin: SERVER.origin,
      instanceId: SERVER.instanceId,
      ...change,
      storage: {
        isEncryptionAvailable: () => true,
        encryptString: (text) => Buffer.from(text).reverse(),
        decryptString: (bytes) => bytes.reverse().toString(),
        ...storage,
      },
    });
  return { folder, file, open };
}

test("a session is kept whole, encrypted, for the owner alone, and bound to its server", () => {
  const { folder, file, open } = stores();
  open().write(SESSION);
  expect(() => open().write({ ...SESSION, user: {} })).toThrow("Некорректная сессия.");
  expect(open().read()).toEqual(SESSION);
  expect(readdirSync(folder)).toEqual(["auth-session.bin"]);
  expect(readFileSync(file, "utf8")).not.toContain("refresh");
  if (process.platform !== "win32") expect(statSync(file).mode & 0o777).toBe(0o600);
  for (const other of [{ origin: "https://other.example" }, { instanceId: "" }]) {
    expect(() => open(other).read()).toThrow("Сохранённый вход принадлежит другому серверу.");
  }
});

test.each([
  ["locked", { isEncryptionAvailable: () => false }],
  ["plain text", { getSelectedStorageBackend: () => "basic_text" }],
])("a password store that is %s keeps no session, but signing out works", (_state, storage) => {
  const { open } = stores();
  const store = open({}, storage);
  expect(() => store.write(SESSION)).toThrow("Для сохранения входа требуется системное хранилище паролей.");
  open().write(SESSION);
  expect(() => store.read()).toThrow("Разблокируйте системное хранилище паролей.");
  store.write(null);
  expect(store.read()).toBeNull();
});
