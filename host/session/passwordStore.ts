import type { SafeStorage } from "electron";

/** Encrypts with a key that the operating system keeps. `getSelectedStorageBackend` exists on Linux only. */
export type PasswordStore = Pick<SafeStorage, "isEncryptionAvailable" | "encryptString" | "decryptString"> &
  Partial<Pick<SafeStorage, "getSelectedStorageBackend">>;

/** An encrypted file, which counts only for the server that it was written for. */
export interface ProtectedFile {
  file: string;
  origin: string;
  instanceId: string;
  storage: PasswordStore;
}

/** Without a keyring, Linux would offer a key that everybody knows. */
export function isProtected(storage: PasswordStore): boolean {
  return storage.isEncryptionAvailable() && storage.getSelectedStorageBackend?.() !== "basic_text";
}
