import type { LocalAudioTrack, LocalVideoTrack, Room, TrackPublishOptions } from "livekit-client";

export interface OpenedTrack {
  track: LocalAudioTrack | LocalVideoTrack;
  /** The device's own track, which ends when the device goes away. */
  capture: MediaStreamTrack;
  options: TrackPublishOptions;
}

/** Whatever it opens has to end with the signal. */
type OpenTrack = (signal: AbortSignal) => Promise<OpenedTrack>;

interface SentTrackSetting {
  room: Room;
  /** Names a failure; a device that went away has no error. */
  codeOf(error?: unknown): string;
  onChange(): void;
}

/** One source of the room in the meeting. Stopping it takes effect at once, whatever is under way. */
export class SentTrack {
  /** Why it could not be sent; empty after a success, and while it is off. */
  failure = "";
  readonly #setting: SentTrackSetting;
  /** Null while it is off. Empty is a wish too, for a device that nobody has chosen. */
  #wanted: string | null = null;
  #operation = new AbortController();
  #isOpening = false;
  #opened: OpenedTrack | null = null;
  #steps: Promise<void> = Promise.resolve();

  constructor(setting: SentTrackSetting) {
    this.#setting = setting;
  }

  get isLive(): boolean {
    if (!this.#opened) return false;
    const { track, capture } = this.#opened;
    return capture.readyState === "live" && track.mediaStreamTrack.readyState === "live" && !track.isMuted;
  }

  /** Nothing is sent, and nothing is about to be. */
  get isIdle(): boolean {
    return !this.isLive && !this.#isOpening;
  }

  /** Does nothing when the same is wanted already, unless it has to start `again`. Settles when it is sent or failed. */
  send(wanted: string, open: OpenTrack, again = false): Promise<void> {
    if (wanted === this.#wanted && !again) return this.#steps;
    this.#wanted = wanted;
    this.#halt();
    const { signal } = (this.#operation = new AbortController());
    this.#isOpening = true;
    return this.#inTurn(async () => {
      if (signal.aborted) return;
      try {
        const opened = await open(signal);
        if (signal.aborted) return;
        this.#opened = opened;
        opened.capture.addEventListener("ended", () => this.fail(this.#setting.codeOf()), { signal });
        await this.#setting.room.localParticipant.publishTrack(opened.track, opened.options);
        if (signal.aborted) return;
        this.failure = "";
        this.#isOpening = false;
      } catch (error) {
        if (!signal.aborted) this.fail(this.#setting.codeOf(error));
      }
    });
  }

  stop(): Promise<void> {
    this.#wanted = null;
    this.failure = "";
    return this.#end();
  }

  /** It stays off until it is sent again, or something else is. */
  fail(code: string): void {
    this.failure = code;
    void this.#end();
    this.#setting.onChange();
  }

  #end(): Promise<void> {
    this.#halt();
    return this.#inTurn(async () => {});
  }

  #halt(): void {
    this.#isOpening = false;
    this.#operation.abort();
    this.#opened?.track.stop();
  }

  /** Every step begins by clearing away what the one before has left. */
  #inTurn(step: () => Promise<void>): Promise<void> {
    return (this.#steps = this.#steps.then(async () => {
      const opened = this.#opened;
      this.#opened = null;
      const { localParticipant } = this.#setting.room;
      if (opened) await localParticipant.unpublishTrack(opened.track, true).catch(() => undefined);
      await step();
    }));
  }
}
