import { clientPlatform } from "../../core/desktop/desktopState.ts";
import { readStored, writeStored } from "../../core/storage/webStorage.ts";

const DEVICE_ID_KEY = "velmo.device.id";

export function getDeviceId(): string {
  const stored = readStored(DEVICE_ID_KEY);
  if (stored) return stored;
  const id = secureUuid();
  writeStored(DEVICE_ID_KEY, id);
  return id;
}

/** How sign-in and device registration name this device. */
export async function describeDevice(): Promise<{ deviceId: string; platform: string }> {
  return { deviceId: getDeviceId(), platform: await clientPlatform() };
}

export function secureUuid(): string {
  // A page served over plain HTTP has random bytes, but no `randomUUID`.
  const source: Partial<Crypto> | undefined = globalThis.crypto;
  if (source?.randomUUID) return source.randomUUID();
  if (!source?.getRandomValues) {
    throw new Error("Недоступен безопасный генератор идентификатора устройства. Обновите приложение или браузер.");
  }
  const hex = Array.from(source.getRandomValues(new Uint8Array(16)), (byte, index) => {
    const marked = index === 6 ? (byte & 0x0f) | 0x40 : index === 8 ? (byte & 0x3f) | 0x80 : byte;
    return marked.toString(16).padStart(2, "0");
  }).join("");
  return hex.replace(/(.{8})(.{4})(.{4})(.{4})/, "$1-$2-$3-$4-");
}
