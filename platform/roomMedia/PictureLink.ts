import { EventEmitter } from "node:events";
import { PeerConnection, type Track, Video } from "node-datachannel";

export const PAYLOAD_TYPE = 96;
export const SSRC = 0x52_4f_4f_4d;

/** Carries the packets of one picture to a page, and only within this computer. */
export class PictureLink extends EventEmitter<{ open: [] }> {
  readonly #peer = new PeerConnection("", { iceServers: [], bindAddress: "127.0.0.1", disableAutoNegotiation: true });
  readonly #track: Track;
  readonly #isGathered: Promise<void>;
  #isClosed = false;

  constructor() {
    super();
    const video = new Video("video", "SendOnly");
    video.addH264Codec(PAYLOAD_TYPE);
    video.addSSRC(SSRC, "camera", "camera", "camera");
    this.#track = this.#peer.addTrack(video);
    this.#track.onOpen(() => this.emit("open"));
    this.#isGathered = new Promise((resolve) => {
      this.#peer.onGatheringStateChange((state) => {
        if (state === "complete") resolve();
      });
    });
    this.#peer.setLocalDescription("offer");
  }

  async offer(): Promise<string> {
    await this.#isGathered;
    return this.#peer.localDescription()?.sdp ?? "";
  }

  accept(answer: string): void {
    if (!answer || this.#peer.remoteDescription()) throw new Error("invalid_command");
    this.#peer.setRemoteDescription(answer, "answer");
  }

  send(packet: Buffer): void {
    try {
      if (!this.#isClosed && this.#track.isOpen()) this.#track.sendMessageBinary(packet);
    } catch {
      // The engine closes on a thread of its own, so the way may be gone a moment after it was open.
    }
  }

  close(): void {
    this.#isClosed = true;
    this.removeAllListeners();
    this.#track.close();
    this.#peer.close();
  }
}
