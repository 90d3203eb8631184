import { createStore } from "zustand/vanilla";
import type { PictureInPictureState } from "../../state/callView.ts";
import type { VideoTrack } from "../panel/tiles/videoBinding.ts";
import { documentPictureInPicture, requestDocumentWindow } from "./documentWindow.ts";
import { FloatingVideo, isVideoPictureInPictureSupported } from "./FloatingVideo.ts";

interface Shown {
  state: PictureInPictureState;
  ownWindow: Window | null;
}

const CLOSED: Shown = { state: "closed", ownWindow: null };

export function isPictureInPictureSupported(): boolean {
  return documentPictureInPicture() !== undefined || isVideoPictureInPictureSupported();
}

/** Where a call stays in view outside its tab: a window of its own, else the browser's floating player. */
export class SeparateSurface {
  readonly shown = createStore(() => CLOSED);
  #video: FloatingVideo | null = null;
  #source: VideoTrack | null = null;
  #isOpening = false;
  /** Rises with every closing, so that a window that is granted late does not stay. */
  #generation = 0;

  isPictureInPictureIdle(): boolean {
    const isAnyOpen = documentPictureInPicture()?.window ?? document.pictureInPictureElement;
    return this.shown.getState().state === "closed" && !this.#isOpening && !isAnyOpen;
  }

  /** What the floating player shows. */
  setSource(track: VideoTrack | null): void {
    this.#source = track;
    // Where the browser can raise a window by itself, a second playing video would only cost work.
    if (track && !documentPictureInPicture()) this.#video ??= this.#makeVideo();
    this.#video?.show(track);
  }

  /** Tells whether a surface is open. Browsers grant one only to a gesture. */
  openPictureInPicture = async (): Promise<boolean> => {
    if (this.#isOpening) return false;
    if (this.shown.getState().state !== "closed") return true;
    this.#isOpening = true;
    const generation = this.#generation;
    try {
      const opened = await requestDocumentWindow();
      if (generation === this.#generation) return opened ? this.#keep(opened) : await this.#floatVideo();
      opened?.close();
      return false;
    } finally {
      this.#isOpening = false;
    }
  };

  closePictureInPicture = (): void => {
    const { ownWindow } = this.shown.getState();
    this.#generation += 1;
    this.#video?.dispose();
    this.#video = null;
    this.shown.setState(CLOSED);
    ownWindow?.close();
  };

  #keep(opened: Window): true {
    opened.addEventListener("pagehide", () => {
      if (this.shown.getState().ownWindow === opened) this.shown.setState(CLOSED);
    });
    this.shown.setState({ state: "document", ownWindow: opened });
    return true;
  }

  async #floatVideo(): Promise<boolean> {
    if (!this.#source || !isVideoPictureInPictureSupported()) return false;
    if (!this.#video) {
      this.#video = this.#makeVideo();
      this.#video.show(this.#source);
    }
    return this.#video.float();
  }

  #makeVideo(): FloatingVideo {
    const video = new FloatingVideo((floats) => {
      if (this.#video !== video || this.shown.getState().ownWindow) return;
      this.shown.setState({ state: floats ? "video" : "closed" });
    });
    return video;
  }
}
