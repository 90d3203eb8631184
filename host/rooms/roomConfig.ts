import type { PublicRoomConfig, PublicRoomSource } from "../../shared/rooms/roomConfig.ts";
import { asRecord, isOneOf, isRecord, trimmedText } from "../../shared/untrusted.ts";

/** The equipment as it is stored. The addresses and networks of its cameras never leave the host. */
export interface RoomConfig extends PublicRoomConfig {
  sources: RoomSource[];
}

export type RoomSource = UsbSource | RtspSource;

interface UsbSource extends PublicRoomSource {
  kind: "usb";
  deviceId: string;
}

export interface RtspSource extends PublicRoomSource {
  kind: "rtsp";
  url: string;
  /** The addresses and prefixes at which the camera may be. */
  destinations: string[];
}

const MAX_SOURCES = 12;
const MAX_DELAY_MS = 2000;

export const ROOM_LAYOUTS = ["grid", "speaker"] as const;

export function defaultRoomConfig(): RoomConfig {
  const devices = { selectedCamera: "", microphoneId: "", speakerId: "", displayId: "" };
  return { sources: [], ...devices, volume: 0.7, layout: "grid" };
}

export function publicConfig({ sources, ...config }: RoomConfig): PublicRoomConfig {
  return {
    ...config,
    sources: sources.map(({ id, name, kind, deviceId, audioDelayMs }) => ({ id, name, kind, deviceId, audioDelayMs })),
  };
}

/** What a page sent, completed by what it may not see or change. Throws "invalid_configuration". */
export function validateConfiguration(input: unknown, previous = defaultRoomConfig()): RoomConfig {
  const fields = asRecord(input);
  const sources = fields.sources;
  expect(Array.isArray(sources) && sources.length <= MAX_SOURCES);
  const ids = new Set<unknown>();
  const checked = sources.map((source) => {
    expect(isRecord(source) && !ids.has(source.id));
    ids.add(source.id);
    return checkedSource(source, previous);
  });
  const selectedCamera = deviceName(fields.selectedCamera);
  expect(selectedCamera === "" || ids.has(selectedCamera));
  return {
    sources: checked,
    selectedCamera,
    microphoneId: deviceName(fields.microphoneId),
    speakerId: deviceName(fields.speakerId),
    displayId: deviceName(fields.displayId),
    volume: previous.volume,
    layout: previous.layout,
  };
}

function checkedSource(source: Record<string, unknown>, previous: RoomConfig): RoomSource {
  const { id, name: typedName, kind, deviceId } = source;
  const name = trimmedText(typedName);
  expect(typeof id === "string" && /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i.test(id));
  expect(typeof typedName === "string" && typedName.length <= 120 && name !== "");
  expect(isOneOf(["usb", "rtsp"], kind));
  const audioDelayMs = delayOf(source.audioDelayMs);
  if (kind === "usb") {
    expect(typeof deviceId === "string" && deviceId !== "" && deviceId.length <= 512);
    return { id, name, kind, deviceId, audioDelayMs: 0 };
  }
  const known = previous.sources.find((each) => each.id === id);
  const kept = known?.kind === "rtsp" ? known : undefined;
  const url = source.url || kept?.url;
  const destinations = source.destinations ?? kept?.destinations;
  expect(isCameraAddress(url) && areDestinations(destinations));
  return { id, name, kind, url, destinations, audioDelayMs };
}

function isCameraAddress(url: unknown): url is string {
  if (typeof url !== "string" || url.length > 4096 || /[\r\n\0#]/.test(url)) return false;
  const address = URL.parse(url);
  return address?.protocol === "rtsp:" && address.hostname !== "";
}

function areDestinations(destinations: unknown): destinations is string[] {
  if (!Array.isArray(destinations) || destinations.length === 0 || destinations.length > 16) return false;
  return destinations.every((each) => typeof each === "string" && /^[\da-f:./]{1,64}$/i.test(each));
}

/** A number field of the page may send its text. */
function delayOf(value: unknown): number {
  const delay = typeof value === "string" ? Number(value) : (value ?? 0);
  expect(typeof delay === "number" && delay >= 0 && delay <= MAX_DELAY_MS);
  return delay;
}

function deviceName(value: unknown): string {
  expect(typeof value === "string" && value.length <= 512);
  return value;
}

function expect(condition: boolean): asserts condition {
  if (!condition) throw new Error("invalid_configuration");
}
