import { attachTrackToVideo, type VideoTrack } from "../panel/tiles/videoBinding.ts";
import "./FloatingVideo.css";

const FIRST_FRAME_WAIT_MS = 3000;

export function isVideoPictureInPictureSupported(): boolean {
  return document.pictureInPictureEnabled && "requestPictureInPicture" in HTMLVideoElement.prototype;
}

/**
 * One unseen element for the browser's own floating player. The stage's elements come and go with the layout and
 * would take the player with them; this one only changes its track.
 */
export class FloatingVideo {
  #element = document.createElement("video");
  #detach: (() => void) | null = null;

  constructor(onFloating: (floats: boolean) => void) {
    const element = this.#element;
    element.className = "floatingCallVideo";
    element.ariaHidden = "true";
    // Some browsers float such an element by themselves when the page is hidden.
    element.setAttribute("autopictureinpicture", "true");
    element.addEventListener("enterpictureinpicture", () => onFloating(true));
    element.addEventListener("leavepictureinpicture", () => onFloating(false));
    document.body.append(element);
  }

  show(track: VideoTrack | null): void {
    this.#detach?.();
    this.#detach = track && attachTrackToVideo(track, this.#element);
    // The last frame of a camera that is off must not go on floating.
    if (!track) this.#land();
  }

  /** Tells whether it floats now. */
  async float(): Promise<boolean> {
    if (!this.#detach) return false;
    try {
      // A track without frames would never start to play.
      await Promise.race([this.#element.play(), new Promise((resolve) => setTimeout(resolve, FIRST_FRAME_WAIT_MS))]);
      await this.#element.requestPictureInPicture();
    } catch (error) {
      console.info("The browser refused to float the video", error);
      return false;
    }
    // The call may have ended meanwhile.
    if (!this.#detach) this.#land();
    return this.#detach !== null;
  }

  dispose(): void {
    this.show(null);
    this.#element.remove();
  }

  #land(): void {
    if (document.pictureInPictureElement !== this.#element) return;
    document.exitPictureInPicture().catch((error: unknown) => console.info("The floating video stayed", error));
  }
}
