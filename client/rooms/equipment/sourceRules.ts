import type { RoomConfigInput } from "../../../shared/rooms/roomConfig.ts";

/** A camera as the form holds it. A network camera's address and networks are there only when they were typed here. */
export type RoomSourceInput = RoomConfigInput["sources"][number];

export const MOST_SOURCES = 12;

export function newSource(kind: RoomSourceInput["kind"], id: string): RoomSourceInput {
  return kind === "usb"
    ? { id, name: "USB-камера", kind, deviceId: "", audioDelayMs: 0 }
    : { id, name: "RTSP-камера", kind, audioDelayMs: 0 };
}

export function changeSource(config: RoomConfigInput, id: string, change: Partial<RoomSourceInput>): RoomConfigInput {
  return { ...config, sources: config.sources.map((source) => (source.id === id ? { ...source, ...change } : source)) };
}

export function removeSource(config: RoomConfigInput, id: string): RoomConfigInput {
  return {
    ...config,
    sources: config.sources.filter((source) => source.id !== id),
    selectedCamera: config.selectedCamera === id ? "" : config.selectedCamera,
  };
}

/** Undefined keeps the networks that are stored. */
export function readNetworks(text: string): string[] | undefined {
  const networks = text.split(/[\s,]+/).filter(Boolean);
  return networks.length > 0 ? networks : undefined;
}
