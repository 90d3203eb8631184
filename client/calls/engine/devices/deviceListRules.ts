export interface AudioDeviceEntry {
  deviceId: string;
  label: string;
}

/** "withheld": the page hides the names until it has been given access to a device. */
export type DeviceInventoryStatus = "loading" | "unsupported" | "ready" | "withheld" | "error";

export const DEFAULT_DEVICE_ID = "default";
const DEFAULT_LABEL = "Системное по умолчанию";

export function buildAudioDeviceList(
  devices: readonly AudioDeviceEntry[],
  kind: "microphone" | "output",
): AudioDeviceEntry[] {
  const labels = new Map<string, string>();
  for (const device of devices) {
    const id = device.deviceId || DEFAULT_DEVICE_ID;
    labels.set(id, device.label.trim() || labels.get(id) || `${fallbackName(id, kind)} · название скрыто браузером`);
  }
  if (labels.size > 0 && !labels.has(DEFAULT_DEVICE_ID)) labels.set(DEFAULT_DEVICE_ID, DEFAULT_LABEL);
  return Array.from(labels, ([deviceId, label]) => ({ deviceId, label }));
}

function fallbackName(deviceId: string, kind: "microphone" | "output"): string {
  if (deviceId === DEFAULT_DEVICE_ID) return DEFAULT_LABEL;
  if (deviceId === "communications") return "Устройство связи";
  return kind === "microphone" ? "Микрофон" : "Динамики";
}
