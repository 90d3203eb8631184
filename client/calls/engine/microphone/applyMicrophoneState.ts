import { AudioPresets, type LocalTrack, type Room, Track } from "livekit-client";
import type { MediaAccessReport } from "../../../../shared/desktop/bridge.ts";
import { untilAborted } from "../../../core/scheduling/abortableDelay.ts";
import { ensureCaptureAccess } from "../devices/captureAccess.ts";
import { describeCaptureError } from "../devices/captureErrorTexts.ts";
import { DEFAULT_DEVICE_ID } from "../devices/deviceListRules.ts";
import { mediaClient } from "../room/mediaClient.ts";
import { abortError, ENGINE_NOT_CONNECTED, errorNameOf, isAbortError } from "../room/roomErrors.ts";
import { microphoneCaptureConstraints } from "../room/roomOptions.ts";
import { isRoomConnected, isDisconnected, retryOnEngineTimeout, waitForRoomConnected } from "../room/roomState.ts";
import { captureMicrophone, stopStream } from "./captureMicrophone.ts";
import {
  discardTrack,
  getMicrophoneState,
  guardMicrophoneTrack,
  isCapturing,
  isMicrophoneLive,
  microphonePublications,
  type MicrophoneState,
  muteMicrophoneTracks,
  OPERATION_SUPERSEDED,
  shutDownMicrophone,
  silence,
  supersedeMicrophoneOperation,
} from "./microphoneState.ts";

const OPERATION_LIMIT_MS = 30_000;
const CONNECTION_WAIT_MS = 20_000;
const MICROPHONE_ONLY = { cameraEnabled: false, microphoneEnabled: true };
const CAPTURE_FAILURES = /^(NotAllowed|PermissionDenied|NotReadable|NotFound|Overconstrained)Error$/;

/**
 * Turns the microphone on or off. The newest operation wins: an older one fails with an abort error, and undoes what
 * it had done. No failure leaves a live microphone behind.
 */
export async function applyMicrophoneState(
  room: Room,
  enabled: boolean,
  deviceId: string,
  signal?: AbortSignal,
): Promise<void> {
  signal?.throwIfAborted();
  const state = getMicrophoneState(room);
  if (state.cancelPending) supersedeMicrophoneOperation(room);
  const operation = new MicrophoneOperation(room, state);
  state.enabled = enabled;

  const giveUp = (end: () => void) => () => operation.isCurrent && end();
  const supersede = giveUp(() => supersedeMicrophoneOperation(room));
  const tooLong = "Не удалось включить микрофон за 30 секунд. Попробуйте включить его ещё раз.";
  const limit = setTimeout(
    giveUp(() => shutDownMicrophone(room, new DOMException(tooLong, "TimeoutError"))),
    OPERATION_LIMIT_MS,
  );
  signal?.addEventListener("abort", supersede);

  const body = enabled ? state.tail.then(() => operation.enable(deviceId)) : operation.disable();
  const result = untilAborted(body, operation.cancellation.signal, "Microphone operation cancelled");
  // The caller hears of the failure. The next operation only waits for the end.
  if (enabled) state.tail = result.catch(() => {});
  try {
    await result;
  } finally {
    clearTimeout(limit);
    signal?.removeEventListener("abort", supersede);
    if (operation.isCurrent) state.cancelPending = null;
  }
}

class MicrophoneOperation {
  readonly cancellation = new AbortController();
  readonly #room: Room;
  readonly #state: MicrophoneState;
  readonly #revision: number;
  #access: MediaAccessReport | null = null;
  #created: LocalTrack | null = null;

  constructor(room: Room, state: MicrophoneState) {
    this.#room = room;
    this.#state = state;
    this.#revision = ++state.revision;
    state.cancelPending = (reason) => this.cancellation.abort(reason);
  }

  get isCurrent(): boolean {
    return this.#state.revision === this.#revision;
  }

  async disable(): Promise<void> {
    muteMicrophoneTracks(this.#room);
    await Promise.all([...this.#state.tracks].map((track) => track.mute()));
  }

  async enable(deviceId: string): Promise<void> {
    const state = this.#state;
    let track: LocalTrack | undefined;
    try {
      this.#check();
      track = this.#reusableTrack(deviceId) ?? (await this.#publish(await this.#capture(deviceId)));
      await this.#untilConnected();
      state.unmutingRevision = this.#revision;
      await track.unmute();
      this.#check();
      if (!isMicrophoneLive(this.#room))
        throw new Error("Микрофон включен, но аудиодорожка не публикуется. Попробуйте выбрать микрофон заново.");
      state.pendingTrack = null;
    } catch (error) {
      this.#undo(track);
      // A device that does not start in time fails with an abort error too, though nobody cancelled anything.
      const deviceAborted = isAbortError(error) && this.isCurrent && !isDisconnected(this.#room);
      if (!deviceAborted && !CAPTURE_FAILURES.test(errorNameOf(error))) throw error;
      throw new Error(describeCaptureError(error, MICROPHONE_ONLY, this.#access), { cause: error });
    } finally {
      if (state.unmutingRevision === this.#revision) state.unmutingRevision = null;
    }
  }

  #reusableTrack(deviceId: string): LocalTrack | undefined {
    const { track } = microphonePublications(this.#room).find(({ track }) => track && isCapturing(track)) ?? {};
    const fits = deviceId === DEFAULT_DEVICE_ID || track?.mediaStreamTrack.getSettings().deviceId === deviceId;
    return fits ? track : undefined;
  }

  async #capture(deviceId: string): Promise<LocalTrack> {
    this.#access = await ensureCaptureAccess(MICROPHONE_ONLY);
    this.#check();
    const constraints = microphoneCaptureConstraints(deviceId);
    const isolated = this.#access?.platform === "darwin";
    const stream = await captureMicrophone(constraints, { isolated, signal: this.cancellation.signal });
    try {
      this.#check();
      const [capture] = stream.getAudioTracks();
      if (!capture) throw new Error("Не удалось получить аудиодорожку микрофона");
      this.#created = mediaClient.wrapAudioTrack(capture, Track.Source.Microphone, constraints);
    } catch (error) {
      stopStream(stream);
      throw error;
    }
    guardMicrophoneTrack(this.#room, this.#state, this.#created);
    this.#state.pendingTrack = this.#created;
    return this.#created;
  }

  /** Published muted, so that a mute that comes meanwhile has nothing to take back. */
  async #publish(track: LocalTrack): Promise<LocalTrack> {
    const { localParticipant } = this.#room;
    await track.mute();
    await this.#untilConnected();
    for (const other of [...this.#state.tracks].filter((held) => held !== track)) {
      discardTrack(this.#state, other);
      await localParticipant.unpublishTrack(other, true);
      this.#check();
    }
    await retryOnEngineTimeout(() => {
      this.#check();
      return localParticipant.publishTrack(track, {
        source: Track.Source.Microphone,
        audioPreset: AudioPresets.speech,
      });
    });
    this.#check();
    return track;
  }

  #undo(candidate: LocalTrack | undefined): void {
    const state = this.#state;
    if (this.#created) {
      discardTrack(state, this.#created);
      this.#room.localParticipant
        .unpublishTrack(this.#created, true)
        .catch((error: unknown) => console.warn("[call] withdrawing a microphone failed", error));
    }
    if (candidate && state.unmutingRevision === this.#revision) silence(candidate);
    if (!this.isCurrent) return;
    state.enabled = false;
    muteMicrophoneTracks(this.#room);
  }

  async #untilConnected(): Promise<void> {
    this.#check();
    await untilAborted(
      waitForRoomConnected(this.#room, CONNECTION_WAIT_MS),
      this.cancellation.signal,
      OPERATION_SUPERSEDED,
    );
    this.#check();
    if (!isRoomConnected(this.#room)) throw new Error(ENGINE_NOT_CONNECTED);
  }

  #check(): void {
    this.cancellation.signal.throwIfAborted();
    if (!this.isCurrent || isDisconnected(this.#room)) throw abortError(OPERATION_SUPERSEDED);
  }
}
