import { expect, onTestFinished, test, vi } from "vitest";
import { describeMediaError } from "../room/mediaErrorTexts.ts";
import { scriptedCall } from "../testing/scriptedCall.ts";
import { describeCaptureError } from "./captureErrorTexts.ts";
import { chosenDevices } from "./chosenDevices.ts";
import { buildAudioDeviceList } from "./deviceListRules.ts";

test("the list has one entry a device, under the best name known, and always offers the default", () => {
  const listOf = (...devices: [string, string][]) =>
    buildAudioDeviceList(
      devices.map(([deviceId, label]) => ({ deviceId, label })),
      "output",
    ).map(Object.values);

  expect(listOf()).toEqual([]);
  expect(listOf(["", ""], ["default", " "])).toEqual([
    ["default", "Системное по умолчанию · название скрыто браузером"],
  ]);
  expect(listOf(["a", ""], ["b", ""], ["a", " Колонки "], ["a", ""])).toEqual([
    ["a", "Колонки"],
    ["b", "Динамики · название скрыто браузером"],
    ["default", "Системное по умолчанию"],
  ]);
});

test("a burst of changes costs one more enumeration, and a failed one keeps the lists", async () => {
  const call = await scriptedCall();
  const enumerate = vi.spyOn(call.devices, "enumerateDevices");
  call.devices.list.push({ kind: "audiooutput", deviceId: "tv", label: "" });
  for (let event = 0; event < 6; event++) call.devices.dispatchEvent(new Event("devicechange"));
  await call.pass();
  expect([enumerate.mock.calls.length, call.handle.deviceInventoryStatus]).toEqual([2, "withheld"]);

  enumerate.mockRejectedValue(new Error("no service"));
  call.handle.refreshDevices();
  await call.pass();
  expect([call.handle.deviceInventoryStatus, call.handle.audioOutputDevices.length]).toEqual(["error", 3]);
});

test("a headset is chosen once connected, survives a new room, and gives way to the default when pulled out", async () => {
  const call = await scriptedCall();
  const chooseHeadset = () => {
    call.handle.setMicrophoneDevice("headset");
    call.handle.setAudioOutputDevice("headset");
    return call.pass();
  };
  const inUse = () => [
    ...call.devices.live().map(({ deviceId }) => deviceId),
    call.room.outputDeviceId,
    call.handle.selectedMicrophoneDeviceId,
    call.handle.selectedAudioOutputDeviceId,
  ];
  await chooseHeadset();
  await call.connect();
  expect(inUse()).toEqual(Array(4).fill("default"));

  await chooseHeadset();
  expect(inUse()).toEqual(Array(4).fill("headset"));
  call.handle.retryConnection();
  await call.pass();
  await call.connect();
  expect(inUse()).toEqual(Array(4).fill("headset"));

  call.devices.unplug("headset");
  await call.pass();
  expect(inUse()).toEqual(Array(4).fill("default"));
  expect(call.handle).toMatchObject({ selfMicrophoneMuted: false, mediaError: expect.stringContaining("отключился") });
  await call.pass(10_000);
  expect(call.handle.mediaError).toBe("");
});

test("the headset of one call serves in the next, unless it has gone meanwhile", async () => {
  const call = await scriptedCall();
  const inUse = () => [...call.devices.live().map(({ deviceId }) => deviceId), call.room.outputDeviceId];
  await call.connect();
  call.handle.setMicrophoneDevice("headset");
  call.handle.setAudioOutputDevice("headset");
  await call.pass();

  await call.unmount();
  await call.update({ call: { id: "call-2" } });
  await call.mount();
  await call.connect();
  expect([call.rooms.length, ...inUse()]).toEqual([2, "headset", "headset"]);

  await call.unmount();
  call.devices.unplug("headset");
  await call.update({ call: { id: "call-3" } });
  await call.mount();
  await call.connect();
  expect([call.rooms.length, ...inUse()]).toEqual([3, "default", "default"]);
  expect(call.handle.mediaError).toContain("переключили звук");
});

test("the chosen headset serves after a restart, too", async () => {
  const stored: Record<string, string> = {};
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => stored[key] ?? null,
    setItem: (key: string, value: string) => (stored[key] = value),
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  const restart = () => {
    vi.resetModules();
    return import("./chosenDevices.ts");
  };
  (await restart()).storeDevice("output", "headset");
  expect((await restart()).chosenDevices).toEqual({ microphone: "default", output: "headset" });
});

test("the speakers of an earlier call serve as soon as the browser names them", async () => {
  const call = await scriptedCall();
  const { list } = call.devices;
  const tellOf = (devices: typeof list) => {
    call.devices.list = devices;
    call.handle.refreshDevices();
    return call.pass();
  };
  await tellOf(list.flatMap((device) => (device.deviceId === "default" ? { ...device, label: "" } : [])));
  chosenDevices.output = "headset";
  await call.connect();
  expect(call.room.outputDeviceId).toBe("default");
  await tellOf(list);
  expect(call.room.outputDeviceId).toBe("headset");
});

test("of two overlapping switches of the speaker the later one stands, and a failed one changes nothing", async () => {
  const call = await scriptedCall();
  await call.connect();
  const slow = Promise.withResolvers<boolean>();
  const switchDevice = vi.spyOn(call.room, "switchActiveDevice").mockReturnValueOnce(slow.promise);
  call.handle.setAudioOutputDevice("headset");
  call.handle.setAudioOutputDevice("default");
  await call.pass();
  slow.resolve(true);
  await call.pass();

  switchDevice.mockRejectedValue(new Error("the current browser does not support it"));
  call.handle.setAudioOutputDevice("headset");
  await call.pass();
  expect(call.handle).toMatchObject({
    selectedAudioOutputDeviceId: "default",
    mediaError: "Этот браузер не поддерживает выбор устройства вывода звука.",
  });
});

test.each([
  ["camera", "win32", "NotAllowedError", /Параметры Windows/],
  ["camera", "win32", "NotReadableError", /включена в Windows/],
  ["camera", "win32", "NotFoundError", /выберите другое устройство/],
  ["camera", "linux", "NotAllowedError", /камере в настройках системы/],
  ["camera", "linux", "NotReadableError", /Закройте другие приложения/],
  ["camera", "linux", "NotFoundError", /^Камера не найдена/],
  ["microphone", "win32", "NotAllowedError", /^Нет доступа к микрофону/],
  ["microphone", "linux", "NotReadableError", /^Микрофон занят/],
  ["microphone", "linux", "OverconstrainedError", /^Микрофон не найден/],
])("the user learns what to do about the %s on %s after a %s", (device, platform, name, sentence) => {
  const request = { cameraEnabled: device === "camera", microphoneEnabled: device === "microphone" };
  expect(describeMediaError(describeCaptureError({ name }, request, { platform }))).toMatch(sentence);
});

test.each([
  ["could not establish signal connection: Failed to fetch", /^Нет связи с сервером звонков/],
  ["could not establish signal connection: invalid token", /войдите снова/],
  ["publishing rejected as engine not connected within timeout", /сменить сеть/],
  ["Cannot read properties of undefined", /что-то пошло не так/],
  ["Network Admin уже показывает экран.", /^Network Admin уже/],
  ["", /^Нет связи с сервером звонков/],
])("a room that failed with %j is explained in Russian", (mediaError, sentence) => {
  expect(describeMediaError(mediaError, "failed")).toMatch(sentence);
});
