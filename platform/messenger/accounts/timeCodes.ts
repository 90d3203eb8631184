import { createHmac, randomBytes } from "node:crypto";

// The six-digit codes of authenticator apps (RFC 6238): SHA-1, a new code every 30 seconds, secrets in Base32.

const BASE32 = "ABCDEFGHIJKLMNOPQRSTUVWXYZ234567";
const STEP_MS = 30_000;

export function newTimeCodeSecret(): string {
  return Array.from(randomBytes(32), (byte) => BASE32[byte % 32]).join("");
}

export function timeCode(secret: string, time: number): string {
  const bits = Array.from(secret, (letter) => BASE32.indexOf(letter).toString(2).padStart(5, "0")).join("");
  const key = Buffer.from((bits.match(/.{8}/g) ?? []).map((byte) => parseInt(byte, 2)));
  const counter = Buffer.alloc(8);
  counter.writeBigUInt64BE(BigInt(Math.floor(time / STEP_MS)));
  const digest = createHmac("sha1", key).update(counter).digest();
  const number = digest.readUInt32BE(digest.readUInt8(19) & 0x0f) & 0x7fff_ffff;
  return String(number % 1_000_000).padStart(6, "0");
}

/** The neighbouring codes count too: clocks differ, and typing takes time. */
export function isCurrentTimeCode(secret: string, code: string): boolean {
  return [-STEP_MS, 0, STEP_MS].some((offset) => timeCode(secret, Date.now() + offset) === code);
}
