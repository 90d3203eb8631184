import { expect, test } from "vitest";
import { defaultRoomConfig, publicConfig, validateConfiguration } from "./roomConfig.ts";

const ID = "0F8FAD5B-d9cb-469f-a165-70867728950e";
const OTHER_ID = ID.toLowerCase();

const usb = { id: ID, name: " Камера ", kind: "usb", deviceId: "device", audioDelayMs: 500 };
const rtsp = {
  id: ID,
  name: "Зал",
  kind: "rtsp",
  url: "rtsp://cam:secret@192.168.10.20/live",
  destinations: ["192.168.10.20/32"],
  audioDelayMs: "250",
};
const devices = { selectedCamera: "", microphoneId: "", speakerId: "", displayId: "" };
const config = (sources: unknown, change = {}) => ({ ...devices, sources, ...change });
const numbered = (count: number) =>
  Array.from({ length: count }, (_, index) => ({ ...usb, id: ID.replace("0F", String(10 + index)) }));

const stored = validateConfiguration(config([rtsp]), { ...defaultRoomConfig(), volume: 0.3, layout: "speaker" });

test("what the page leaves out is kept, and what it may not change stays", () => {
  expect(stored).toMatchObject({ volume: 0.3, layout: "speaker", sources: [{ ...rtsp, audioDelayMs: 250 }] });
  expect(JSON.stringify(publicConfig(stored))).not.toMatch(/secret|192\.168/);
  const { url: _url, destinations: _destinations, ...seen } = rtsp;
  const saved = validateConfiguration(config([{ ...seen, name: "Стол", url: "" }], { volume: 1 }), stored);
  expect(saved).toMatchObject({
    volume: 0.3,
    sources: [{ name: "Стол", url: rtsp.url, destinations: rtsp.destinations }],
  });
  expect(validateConfiguration(config([usb]), stored).sources).toEqual([{ ...usb, name: "Камера", audioDelayMs: 0 }]);
  // An address that belonged to another kind of camera is none.
  expect(() => validateConfiguration(config([{ ...seen, url: "" }]), validateConfiguration(config([usb])))).toThrow();
});

test.each<[string, unknown, boolean]>([
  ["twelve cameras", config(numbered(12)), true],
  ["thirteen cameras", config(numbered(13)), false],
  ["one id twice", config([usb, usb]), false],
  ["ids that differ in case", config([usb, { ...usb, id: OTHER_ID }]), true],
  ["a blank name", config([{ ...usb, name: "  " }]), false],
  ["a camera without a device", config([{ ...usb, deviceId: "" }]), false],
  ["the longest delay", config([{ ...rtsp, audioDelayMs: 2000 }]), true],
  ["a longer delay", config([{ ...rtsp, audioDelayMs: 2001 }]), false],
  ["a delay that is no number", config([{ ...rtsp, audioDelayMs: "soon" }]), false],
  ["another scheme", config([{ ...rtsp, url: "rtsps://192.168.10.20/" }]), false],
  ["a fragment", config([{ ...rtsp, url: "rtsp://192.168.10.20/#a" }]), false],
  ["a line end", config([{ ...rtsp, url: "rtsp://192.168.10.20/\nfile /etc/passwd" }]), false],
  ["a host name as network", config([{ ...rtsp, destinations: ["camera.local"] }]), false],
  ["no network", config([{ ...rtsp, destinations: [] }]), false],
  ["a camera that is not there", config([usb], { selectedCamera: OTHER_ID }), false],
  ["no display", { ...config([usb]), displayId: undefined }, false],
  ["no record", null, false],
])("%s: accepted or refused as a whole", (_what, input, isValid) => {
  const validate = () => validateConfiguration(input);
  if (isValid) expect(validate).not.toThrow();
  else expect(validate).toThrow("invalid_configuration");
});
