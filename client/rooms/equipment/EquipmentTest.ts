import { createStore } from "zustand/vanilla";
import type { RoomMediaStatus } from "../../../shared/rooms/roomBridge.ts";
import type { PublicRoomConfig, PublicRoomSource } from "../../../shared/rooms/roomConfig.ts";
import { isInteger } from "../../../shared/untrusted.ts";
import { subscribeDesktopEvents } from "../../core/desktop/bridge.ts";
import { cameraErrorCode, describeRoomError } from "../app/roomErrorTexts.ts";
import { roomBridgeRequest } from "../app/roomHost.ts";
import { receiveRtspCamera } from "../conference/receiveRtspCamera.ts";

interface EquipmentTestState {
  secondsLeft: number;
  error: string;
  picture: MediaStream | null;
  /** Of the microphone, up to 100. */
  level: number;
}

const TEST_SECONDS = 30;
const VAGUE_FAILURE = "camera_media_failed";

/** Half a minute in which the room sees and hears itself, outside any meeting. */
export class EquipmentTest {
  readonly store = createStore<EquipmentTestState>(() => ({
    secondsLeft: TEST_SECONDS,
    error: "",
    picture: null,
    level: 0,
  }));
  readonly #life = new AbortController();
  /** Ends the camera alone, when it has failed. */
  readonly #camera = new AbortController();
  /** What the host has said of each start of a network camera, which may be earlier than its answer to that start. */
  readonly #statuses = new Map<number, string>();
  #generation: number | undefined;

  /** Gives the way to end it, for which the last second is the latest time. */
  start(config: PublicRoomConfig, approvalId: string): () => void {
    const { signal } = this.#life;
    signal.addEventListener("abort", () => this.#camera.abort());
    // Counted from before the host's own half minute, at whose end it would take the whole page away.
    const countdown = setInterval(
      () => this.store.setState(({ secondsLeft }) => ({ secondsLeft: Math.max(0, secondsLeft - 1) })),
      1000,
    );
    const stopHearing = subscribeDesktopEvents((event) => {
      if (event.channel === "room-media") this.#hear(event.payload);
    });
    const permission = roomBridgeRequest("preview", { approvalId });
    permission
      .then(() => this.#open(config))
      .catch((error: unknown) => signal.aborted || this.store.setState({ error: describeRoomError(error) }));

    return () => {
      clearInterval(countdown);
      stopHearing();
      this.#life.abort();
      // A permission that comes later has to be given back too.
      const giveBack = () => roomBridgeRequest("stop-preview").catch(() => undefined);
      void permission.then(giveBack, giveBack);
    };
  }

  async #open({ sources, selectedCamera, microphoneId }: PublicRoomConfig): Promise<void> {
    const { signal } = this.#life;
    const source = sources.find(({ id }) => id === selectedCamera);
    if (signal.aborted) return;
    if (source) await this.#showCamera(source);
    if (signal.aborted) return;
    const device = microphoneId && { deviceId: { exact: microphoneId } };
    const sound = await navigator.mediaDevices.getUserMedia({
      audio: { ...device, echoCancellation: true, noiseSuppression: true },
    });
    stopWith(signal, sound);
    if (!signal.aborted) this.#measure(sound, source?.kind === "rtsp" ? source.audioDelayMs : 0);
  }

  async #showCamera(source: PublicRoomSource): Promise<void> {
    const { signal } = this.#camera;
    if (source.kind === "usb") {
      const video = source.deviceId ? { deviceId: { exact: source.deviceId } } : true;
      const picture = await navigator.mediaDevices.getUserMedia({ video });
      stopWith(signal, picture);
      if (!signal.aborted) this.store.setState({ picture });
      return;
    }
    try {
      const { track } = await receiveRtspCamera(source.id, signal, (generation) => {
        this.#generation = generation;
        const status = this.#statuses.get(generation);
        if (status) this.#failCamera(status);
      });
      if (!signal.aborted) this.store.setState({ picture: new MediaStream([track]) });
    } catch (error) {
      const code = cameraErrorCode(error);
      if (signal.aborted) return;
      if (!code && !describesMissingRuntime(error)) throw error;
      this.#failCamera(this.#statuses.get(this.#generation ?? NaN) ?? (code || "room_runtime_unavailable"));
    }
  }

  /** A code that names the trouble replaces the one that only says there is some. */
  #hear({ generation, status }: RoomMediaStatus): void {
    if (!isInteger(generation) || !status.startsWith("camera_")) return;
    if (this.#generation !== undefined && generation !== this.#generation) return;
    const known = this.#statuses.get(generation);
    if (known === undefined || known === VAGUE_FAILURE) this.#statuses.set(generation, status);
    if (generation === this.#generation) this.#failCamera(this.#statuses.get(generation) ?? status);
  }

  #failCamera(code: string): void {
    if (this.#life.signal.aborted) return;
    this.#camera.abort();
    this.store.setState({ error: describeRoomError(code), picture: null });
  }

  /** Delayed as in a meeting, so that a clap is seen and heard at once, or not. */
  #measure(sound: MediaStream, delayMs: number): void {
    const { signal } = this.#life;
    const context = new AudioContext();
    void context.resume();
    const delay = new DelayNode(context, { maxDelayTime: 2, delayTime: delayMs / 1000 });
    const analyser = new AnalyserNode(context, { fftSize: 256 });
    context.createMediaStreamSource(sound).connect(delay).connect(analyser);
    const samples = new Uint8Array(analyser.fftSize);
    let frame = requestAnimationFrame(function read() {
      analyser.getByteTimeDomainData(samples);
      const loudest = samples.reduce((most, sample) => Math.max(most, Math.abs(sample - 128)), 0);
      store.setState({ level: Math.min(100, loudest * 3) });
      frame = requestAnimationFrame(read);
    });
    const { store } = this;
    signal.addEventListener("abort", () => {
      cancelAnimationFrame(frame);
      void context.close();
    });
  }
}

/** Also when it opened only after the end. */
function stopWith(signal: AbortSignal, stream: MediaStream): void {
  const stop = () => stream.getTracks().forEach((track) => track.stop());
  if (signal.aborted) stop();
  else signal.addEventListener("abort", stop);
}

function describesMissingRuntime(error: unknown): boolean {
  return error instanceof Error && error.message.endsWith("room_runtime_unavailable");
}
