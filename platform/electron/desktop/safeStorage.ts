/*
 * Seals text into one buffer of nonce, ciphertext and authentication tag, and opens it by cutting
 * at the same lengths. Both directions use the key file, which is created on first need; if it is
 * lost, what was sealed before can no longer be opened.
 */
import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { standInFolder } from "../app/paths.ts";

const CIPHER = "aes-256-gcm";
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

/** The encryption is real, but its key is a file in the profile that the user can read, not the system's secret. */
export const safeStorage = {
  isEncryptionAvailable: () => true,

  encryptString(text: string): Buffer {
    // GCM must not use a nonce twice with the same key, so each text gets a new one.
    const nonce = randomBytes(NONCE_BYTES);
    const cipher = createCipheriv(CIPHER, key(), nonce);
    return Buffer.concat([nonce, cipher.update(text), cipher.final(), cipher.getAuthTag()]);
  },

  decryptString(sealed: Buffer): string {
    const decipher = createDecipheriv(CIPHER, key(), sealed.subarray(0, NONCE_BYTES));
    decipher.setAuthTag(sealed.subarray(-TAG_BYTES));
    // `final` throws if the tag does not match, so altered bytes never come back as text.
    return Buffer.concat([decipher.update(sealed.subarray(NONCE_BYTES, -TAG_BYTES)), decipher.final()]).toString();
  },
};

function key(): Buffer {
  const file = join(standInFolder(), "storage.key");
  if (!existsSync(file)) writeFileSync(file, randomBytes(32), { mode: 0o600 });
  return readFileSync(file);
}
