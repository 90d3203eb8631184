import { clamp } from "../../../shared/untrusted.ts";

const LONGEST_MS = 2000;

/** Holds a microphone back until the late picture of a network camera has arrived. */
export class RoomAudioDelayProcessor {
  /** What is sent in place of the captured one. */
  readonly track: MediaStreamTrack;
  readonly #source: MediaStreamAudioSourceNode;
  readonly #delay: DelayNode;

  constructor(context: AudioContext, capture: MediaStreamTrack, milliseconds: number) {
    this.#source = context.createMediaStreamSource(new MediaStream([capture]));
    this.#delay = context.createDelay(LONGEST_MS / 1000);
    this.setDelay(milliseconds);
    // The media library takes two channels for music.
    const output = new MediaStreamAudioDestinationNode(context, { channelCount: 1 });
    this.#source.connect(this.#delay).connect(output);
    const [track] = output.stream.getAudioTracks();
    if (!track) throw new Error("The delayed sound has no track");
    this.track = track;
  }

  setDelay(milliseconds: number): void {
    this.#delay.delayTime.value = clamp(milliseconds, 0, LONGEST_MS) / 1000;
  }

  end(): void {
    this.#source.disconnect();
    this.#delay.disconnect();
    this.track.stop();
  }
}
