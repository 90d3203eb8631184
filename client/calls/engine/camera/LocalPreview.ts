import type { LocalVideoTrack } from "livekit-client";
import { after, Reaction } from "../room/Reaction.ts";

/** Some browsers pause an element whose source has only just been set. */
const SECOND_PLAY_MS = 250;

/** Keeps the own camera playing in whichever element the view gives it. */
export class LocalPreview {
  readonly #attachment = new Reaction();
  #element: HTMLVideoElement | null = null;
  #track: LocalVideoTrack | null = null;

  readonly ref = (element: HTMLVideoElement | null): void => {
    this.#element = element;
    this.show(this.#track);
  };

  show(track: LocalVideoTrack | null): void {
    this.#track = track;
    const element = this.#element;
    this.#attachment.to([element, track], (signal) => {
      if (!element || !track) return;
      track.attach(element);
      Object.assign(element, { autoplay: true, muted: true, defaultMuted: true, playsInline: true });
      // Refused only when a newer source has taken over.
      const play = () => element.play().catch(() => {});
      void play();
      after(SECOND_PLAY_MS, signal, play);
      signal.addEventListener("abort", () => {
        track.detach(element);
        element.srcObject = null;
      });
    });
  }
}
