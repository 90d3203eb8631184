import { FakeCapture, fakeStream } from "./fakeTracks.ts";

type DeviceInfo = Pick<MediaDeviceInfo, "kind" | "deviceId" | "label">;

/** Stands in for `navigator.mediaDevices`, and remembers every capture it ever opened. */
export class FakeDevices extends EventTarget {
  readonly opened: FakeCapture[] = [];
  readonly requests: MediaStreamConstraints[] = [];
  list: DeviceInfo[] = [
    { kind: "audioinput", deviceId: "default", label: "Встроенный микрофон" },
    { kind: "audioinput", deviceId: "headset", label: "Гарнитура" },
    { kind: "audiooutput", deviceId: "default", label: "Встроенные динамики" },
    { kind: "audiooutput", deviceId: "headset", label: "Гарнитура" },
  ];
  readonly #gates: (() => Promise<void>)[] = [];

  /** The captures that the system would show as running. */
  live(kind?: "audio" | "video"): FakeCapture[] {
    return this.opened.filter((capture) => capture.readyState === "live" && (!kind || capture.kind === kind));
  }

  /** The next captures fail, one with each of these error names. */
  failNext(...names: string[]): void {
    for (const name of names) this.#gates.push(() => Promise.reject(new DOMException("Capture failed", name)));
  }

  /** The next capture waits at the permission prompt. Gives the way to allow it. */
  holdNext(): () => void {
    const { promise, resolve } = Promise.withResolvers<void>();
    this.#gates.push(() => promise);
    return resolve;
  }

  unplug(deviceId: string): void {
    this.list = this.list.filter((device) => device.deviceId !== deviceId);
    for (const capture of this.live()) if (capture.deviceId === deviceId) capture.end();
    this.dispatchEvent(new Event("devicechange"));
  }

  async enumerateDevices(): Promise<DeviceInfo[]> {
    return this.list;
  }

  async getUserMedia(request: MediaStreamConstraints) {
    return fakeStream(await this.open(request));
  }

  async getDisplayMedia() {
    return fakeStream(await this.open({ video: true }, "screen"));
  }

  async open(request: MediaStreamConstraints, deviceId = exactDeviceOf(request)): Promise<FakeCapture> {
    this.requests.push(request);
    await this.#gates.shift()?.();
    if (!this.list.some((device) => device.deviceId === exactDeviceOf(request)))
      throw new DOMException("", "OverconstrainedError");
    const capture = new FakeCapture(request.audio ? "audio" : "video", deviceId);
    this.opened.push(capture);
    return capture;
  }
}

function exactDeviceOf({ audio }: MediaStreamConstraints): string {
  return (audio as { deviceId?: { exact?: string } } | undefined)?.deviceId?.exact ?? "default";
}
