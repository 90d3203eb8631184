import { normalizePhoneNumber } from "../../session/signIn/phoneNumberRules.ts";

/** One number a line. Only these hashes leave the device, each number's once. */
export async function hashPhoneNumberList(text: string) {
  const numbers = new Set<string>();
  const invalidEntries: string[] = [];
  const lines = text.split("\n").map((line) => line.trim());
  for (const line of lines.filter(Boolean)) {
    try {
      numbers.add(normalizePhoneNumber(line));
    } catch {
      invalidEntries.push(line);
    }
  }
  return { numbers: [...numbers], hashes: await Promise.all([...numbers].map(sha256Hex)), invalidEntries };
}

async function sha256Hex(text: string): Promise<string> {
  const digest = await crypto.subtle.digest("SHA-256", new TextEncoder().encode(text));
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, "0")).join("");
}
