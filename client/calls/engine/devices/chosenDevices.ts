import { DEFAULT_DEVICE_ID } from "./deviceListRules.ts";

/** Whoever puts on a headset for one call wants it in the next, too. */
export const chosenDevices = { microphone: DEFAULT_DEVICE_ID, output: DEFAULT_DEVICE_ID };
