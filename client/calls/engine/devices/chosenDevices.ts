import { readStored, writeStored } from "../../../core/storage/webStorage.ts";
import { DEFAULT_DEVICE_ID } from "./deviceListRules.ts";

/** Whoever puts on a headset for one call wants it in the next, too, and after a restart. */
export const chosenDevices = {
  microphone: readStored("velmo.call.microphone") ?? DEFAULT_DEVICE_ID,
  output: readStored("velmo.call.output") ?? DEFAULT_DEVICE_ID,
};

/** Only for what the user has pressed: a headset that was missing in one call serves again after the next start. */
export function storeDevice(kind: "microphone" | "output", deviceId: string): void {
  writeStored(`velmo.call.${kind}`, deviceId);
}
