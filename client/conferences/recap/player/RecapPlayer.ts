import { createStore } from "zustand/vanilla";
import { registerPlayer } from "../../../content/media/players.ts";

export interface PlayerState {
  readonly time: number;
  /** Zero until it is known. */
  readonly duration: number;
  /** What the user wants. A recording that is still loading starts by itself. */
  readonly playing: boolean;
  readonly rate: number;
  readonly error: string;
}

const START_REFUSED_TEXT = "Не удалось воспроизвести запись. Попробуйте ещё раз.";
const RESUME_REFUSED_TEXT = "Не удалось возобновить запись. Попробуйте ещё раз.";

/** Holds where the recording stands, so that its element may load again, under another address, and go on from there. */
export class RecapPlayer {
  readonly store = createStore<PlayerState>(() => ({ time: 0, duration: 0, playing: false, rate: 1, error: "" }));
  #media: HTMLMediaElement | null = null;
  /** Whether the element stands where the state says. Until then, its own news would undo the state. */
  #inStep = false;

  readonly attach = (media: HTMLMediaElement | null): (() => void) => {
    this.#media = media;
    return registerPlayer(media);
  };

  seek(seconds: number): void {
    const { duration } = this.store.getState();
    const time = Math.max(Math.min(seconds, duration || Infinity), 0);
    this.store.setState({ time });
    if (this.#inStep && this.#media) this.#media.currentTime = time;
  }

  setPlaying(playing: boolean): void {
    this.store.setState({ playing, error: "" });
    if (!this.#inStep) return;
    if (playing) void this.#start();
    else this.#media?.pause();
  }

  setRate(rate: number): void {
    this.store.setState({ rate });
    this.#applyRate();
  }

  /** An element never loads an address again by itself. */
  recover(): void {
    if (this.#media?.error) this.#media.load();
  }

  /** For the element. */
  readonly listeners = {
    onEmptied: () => void (this.#inStep = false),
    onLoadedMetadata: () => {
      const media = this.#media;
      if (!media) return;
      const { time, playing } = this.store.getState();
      this.#inStep = true;
      this.#takeDuration();
      this.#applyRate();
      if (time > 0) media.currentTime = time;
      if (playing) void this.#start(time > 0 ? RESUME_REFUSED_TEXT : START_REFUSED_TEXT);
    },
    onDurationChange: () => this.#inStep && this.#takeDuration(),
    onTimeUpdate: () => this.#inStep && this.#media && this.store.setState({ time: this.#media.currentTime }),
    onPlay: () => this.#inStep && this.store.setState({ playing: true }),
    onPause: () => this.#inStep && !this.#media?.error && this.store.setState({ playing: false }),
    onEnded: () => this.#inStep && this.store.setState({ playing: false }),
  };

  #takeDuration(): void {
    const { duration = 0 } = this.#media ?? {};
    this.store.setState({ duration: Number.isFinite(duration) ? duration : 0 });
  }

  /** Loading puts the rate back to the default one. */
  #applyRate(): void {
    const { rate } = this.store.getState();
    if (this.#media) this.#media.defaultPlaybackRate = this.#media.playbackRate = rate;
  }

  async #start(refusalText = START_REFUSED_TEXT): Promise<void> {
    try {
      await this.#media?.play();
    } catch (error) {
      // A pause that comes first, or a source that goes, ends the start as well.
      if (!this.#inStep || (error as Error).name === "AbortError") return;
      this.store.setState({ playing: false, error: refusalText });
    }
  }
}
