/*
 * Gives this device a lasting id, made once and then read back from web storage, and pairs it with
 * the platform.
 */
import { clientPlatform } from "../../core/desktop/desktopState.ts";
import { secureUuid } from "../../core/requests/secureUuid.ts";
import { readStored, writeStored } from "../../core/storage/webStorage.ts";

const DEVICE_ID_KEY = "velmo.device.id";

export function getDeviceId(): string {
  const stored = readStored(DEVICE_ID_KEY);
  if (stored) return stored;
  const id = secureUuid();
  // The outcome isn't checked: if nothing was stored, the next call makes a different id.
  writeStored(DEVICE_ID_KEY, id);
  return id;
}

/** How sign-in and device registration name this device. */
export async function describeDevice(): Promise<{ deviceId: string; platform: string }> {
  return { deviceId: getDeviceId(), platform: await clientPlatform() };
}
