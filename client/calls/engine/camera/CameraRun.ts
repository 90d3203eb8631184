import { type LocalVideoTrack, type Room, Track, type TrackPublishOptions } from "livekit-client";
import type { SwitchableProcessor } from "../effects/backgroundProcessor.ts";
import { type BackgroundEffectOptions, isSameEffect } from "../effects/effectRules.ts";
import { localCameraTrack } from "../participants/videoTracks.ts";
import { policyPublishOptions } from "../policy/roomPolicy.ts";
import { mediaClient } from "../room/mediaClient.ts";
import { ENGINE_NOT_CONNECTED } from "../room/roomErrors.ts";
import { isRoomConnected, retryOnEngineTimeout, waitForRoomConnected } from "../room/roomState.ts";
import { captureCamera } from "./cameraCapture.ts";
import { CAMERA_NOT_PUBLISHED, EFFECT_FAILED } from "./cameraTexts.ts";

/** None is called after `stop`. */
export interface CameraRunEvents {
  published(): void;
  failed(error: unknown): void;
  /** The device went away, or the system took it. */
  captureEnded(): void;
  pictureFailed(): void;
}

const CONNECTION_WAIT_MS = 4000;

/** Per room, so that a new camera is published only when the one before it is gone. */
const publications = new WeakMap<Room, Promise<unknown>>();

/**
 * The camera from one opening to its stop, in one room, and with or without an effect throughout. The capture is opened
 * here and not by the media library, which would open it again by itself, and leave it open when an effect fails.
 */
export class CameraRun {
  readonly room: Room;
  readonly hasEffect: boolean;
  /** Only while it is in the room, and so never before its effect works. */
  track: LocalVideoTrack | null = null;
  readonly #events: CameraRunEvents;
  readonly #life = new AbortController();
  #effect: BackgroundEffectOptions | null;
  #processor: SwitchableProcessor | null = null;
  #switching = Promise.resolve();

  constructor(room: Room, effect: BackgroundEffectOptions | null, events: CameraRunEvents) {
    this.room = room;
    this.hasEffect = effect !== null;
    this.#effect = effect;
    this.#events = events;
  }

  /** `turn` settles when the microphone is done: sound comes first, and so does its prompt. */
  start(turn: Promise<unknown>): void {
    this.#publishCameraWithFallback(turn).catch((error: unknown) => this.#fail(error));
  }

  /** The capture ends at once. What arrives later, from a prompt or from the server, is undone on arrival. */
  stop(): void {
    this.track = null;
    this.#life.abort();
  }

  switchEffect(effect: BackgroundEffectOptions): void {
    const isSame = isSameEffect(effect, this.#effect);
    this.#effect = effect;
    if (!isSame) void this.#applyEffect();
  }

  async #publishCameraWithFallback(turn: Promise<unknown>): Promise<void> {
    const { room } = this;
    const { signal } = this.#life;
    await Promise.allSettled([turn]);
    await waitForRoomConnected(room, CONNECTION_WAIT_MS);
    signal.throwIfAborted();
    if (!isRoomConnected(room)) throw new Error(ENGINE_NOT_CONNECTED);

    const { capture, publishOptions } = await captureCamera(signal);
    this.#own(() => capture.stop());
    capture.addEventListener("ended", () => this.#events.captureEnded(), { signal });
    const track = mediaClient.wrapVideoTrack(capture, Track.Source.Camera);
    this.#own(() => killCameraTrack(track));
    if (this.hasEffect) await this.#addEffect(track);
    await this.#publish(track, publishOptions);

    signal.throwIfAborted();
    if (isRoomConnected(room) && localCameraTrack(room) !== track) throw new Error(CAMERA_NOT_PUBLISHED);
    this.track = track;
    this.#events.published();
  }

  async #addEffect(track: LocalVideoTrack): Promise<void> {
    try {
      const { createBackgroundProcessor } = await import("../effects/backgroundProcessor.ts");
      this.#life.signal.throwIfAborted();
      const processor = createBackgroundProcessor(() => this.#fail(new Error(EFFECT_FAILED)));
      await track.setProcessor(processor);
      // A stop while the model was loading found no processor to end.
      this.#own(() => killCameraTrack(track));
      this.#processor = processor;
      await this.#applyEffect();
    } catch (cause) {
      throw new Error(EFFECT_FAILED, { cause });
    }
  }

  /** One after another: a picture that loads slowly must not replace a later choice. */
  #applyEffect(): Promise<void> {
    this.#switching = this.#switching.then(async () => {
      const [processor, effect] = [this.#processor, this.#effect];
      if (!processor || !effect || this.#life.signal.aborted) return;
      try {
        await processor.switchTo(effect);
      } catch (error) {
        if (this.#life.signal.aborted) return;
        console.warn("[call] the background picture did not load", error);
        this.#events.pictureFailed();
        await processor.switchTo({ mode: "background-blur" }).catch((cause: unknown) => {
          this.#fail(new Error(EFFECT_FAILED, { cause }));
        });
      }
    });
    return this.#switching;
  }

  #publish(track: LocalVideoTrack, options: TrackPublishOptions): Promise<unknown> {
    const { localParticipant } = this.room;
    const unpublish = () => localParticipant.unpublishTrack(track, true);
    this.#own(() => {
      this.#inTurn(unpublish).catch((error: unknown) => console.warn("[call] the camera was not unpublished", error));
    });
    return this.#inTurn(() =>
      retryOnEngineTimeout(() => {
        this.#life.signal.throwIfAborted();
        return localParticipant.publishTrack(track, policyPublishOptions(this.room, options));
      }),
    );
  }

  #inTurn(step: () => Promise<unknown>): Promise<unknown> {
    const done = (publications.get(this.room) ?? Promise.resolve()).then(step, step);
    publications.set(this.room, done);
    return done;
  }

  /** Undone at the stop. When that was earlier, it is undone now and the start goes no further. */
  #own(undo: () => void): void {
    const { signal } = this.#life;
    if (signal.aborted) undo();
    signal.throwIfAborted();
    signal.addEventListener("abort", undo, { once: true });
  }

  #fail(error: unknown): void {
    if (!this.#life.signal.aborted) this.#events.failed(error);
  }
}

/** Also ends its processor, and the copies that the library made for other codecs. */
function killCameraTrack(track: LocalVideoTrack): void {
  track.detach();
  track.stop();
}
