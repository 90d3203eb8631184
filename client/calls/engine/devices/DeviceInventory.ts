import { type AudioDeviceEntry, buildAudioDeviceList, type DeviceInventoryStatus } from "./deviceListRules.ts";

/** The microphones and speakers of this computer, kept current while somebody watches. */
export class DeviceInventory {
  microphones: readonly AudioDeviceEntry[] = [];
  outputs: readonly AudioDeviceEntry[] = [];
  status: DeviceInventoryStatus = "loading";

  readonly #onChange: () => void;
  #watch: AbortSignal | null = null;
  #isRunning = false;
  #runAgain = false;

  constructor(onChange: () => void) {
    this.#onChange = onChange;
  }

  watch(signal: AbortSignal): void {
    this.#watch = signal;
    navigator.mediaDevices?.addEventListener("devicechange", this.refresh, { signal });
    document.addEventListener("visibilitychange", () => document.hidden || this.refresh(), { signal });
    // Names appear once access is granted. Some browsers know neither permission, and then nothing is lost.
    for (const name of ["microphone", "camera"] as const)
      navigator.permissions?.query({ name }).then(
        (permission) => permission.addEventListener("change", this.refresh, { signal }),
        () => {},
      );
    this.refresh();
  }

  /** Any number of calls during one enumeration cause exactly one more. */
  readonly refresh = (): void => {
    const watch = this.#watch;
    if (!watch || watch.aborted) return;
    this.#runAgain = this.#isRunning;
    if (this.#isRunning) return;
    this.#isRunning = true;
    void this.#enumerate().then((found) => {
      this.#isRunning = false;
      if (!watch.aborted) {
        Object.assign(this, found);
        this.#onChange();
      }
      if (this.#runAgain) this.refresh();
    });
  };

  async #enumerate(): Promise<Partial<Pick<DeviceInventory, "microphones" | "outputs" | "status">>> {
    if (!navigator.mediaDevices?.enumerateDevices) return { microphones: [], outputs: [], status: "unsupported" };
    try {
      const devices = await navigator.mediaDevices.enumerateDevices();
      const inputs = devices.filter(({ kind }) => kind === "audioinput");
      const outputs = devices.filter(({ kind }) => kind === "audiooutput");
      return {
        microphones: buildAudioDeviceList(inputs, "microphone"),
        outputs: buildAudioDeviceList(outputs, "output"),
        status: [...inputs, ...outputs].every(({ label }) => label.trim()) ? "ready" : "withheld",
      };
    } catch (error) {
      console.warn("[call] listing the devices failed", error);
      return { status: "error" };
    }
  }
}
