import { EventEmitter } from "node:events";
import { Track, TrackEvent } from "livekit-client";

let lastId = 0;

/** Stands in for a `MediaStreamTrack`. */
export class FakeCapture extends EventTarget {
  readonly id = `capture-${++lastId}`;
  readonly kind: "audio" | "video";
  readonly deviceId: string;
  readyState: MediaStreamTrackState = "live";
  enabled = true;
  muted = false;
  contentHint = "";
  constraints: MediaTrackConstraints = {};

  constructor(kind: "audio" | "video", deviceId = "default") {
    super();
    this.kind = kind;
    this.deviceId = deviceId;
  }

  getSettings = () => ({ deviceId: this.deviceId });
  getConstraints = () => this.constraints;
  applyConstraints = async (constraints: MediaTrackConstraints) => void (this.constraints = constraints);

  stop(): void {
    this.readyState = "ended";
  }

  /** The device went away. Unlike `stop`, this fires an event. */
  end(): void {
    this.stop();
    this.dispatchEvent(new Event("ended"));
  }
}

export function fakeStream(...tracks: FakeCapture[]) {
  return {
    getTracks: () => tracks,
    getAudioTracks: () => tracks.filter(({ kind }) => kind === "audio"),
    getVideoTracks: () => tracks.filter(({ kind }) => kind === "video"),
  };
}

export function kindOf(source: Track.Source): "audio" | "video" {
  return source === Track.Source.Camera || source === Track.Source.ScreenShare ? "video" : "audio";
}

/** Stands in for a local or remote track of the media library. */
export class FakeTrack extends EventEmitter {
  readonly kind: "audio" | "video";
  source: Track.Source;
  mediaStreamTrack: FakeCapture;
  sid: string | undefined;
  isMuted = false;
  isUpstreamPaused = false;
  attachedElements: unknown[] = [];
  stopMonitor = () => {};
  #processor: unknown;

  constructor(source: Track.Source, capture = new FakeCapture(kindOf(source))) {
    super();
    this.kind = capture.kind;
    this.source = source;
    this.mediaStreamTrack = capture;
  }

  get mediaStream() {
    return fakeStream(this.mediaStreamTrack);
  }

  mute() {
    return this.#setMuted(true);
  }

  unmute() {
    return this.#setMuted(false);
  }

  async restartTrack(): Promise<void> {
    this.mediaStreamTrack.stop();
    this.mediaStreamTrack = new FakeCapture(this.kind);
    this.emit(TrackEvent.Restarted, this);
  }

  stop(): void {
    this.mediaStreamTrack.stop();
  }

  attach = (element: unknown) => void this.attachedElements.push(element);
  detach = () => this.attachedElements.splice(0);
  pauseUpstream = async () => void (this.isUpstreamPaused = true);
  resumeUpstream = async () => void (this.isUpstreamPaused = false);
  getRTCStatsReport = async () => undefined;
  getProcessor = () => this.#processor;

  async setProcessor(processor: unknown): Promise<void> {
    this.#processor = processor;
  }

  /** Takes effect a moment later, as the library's does. */
  async #setMuted(muted: boolean): Promise<this> {
    await Promise.resolve();
    if (this.isMuted === muted) return this;
    this.isMuted = muted;
    this.mediaStreamTrack.enabled = !muted;
    this.emit(muted ? TrackEvent.Muted : TrackEvent.Unmuted, this);
    return this;
  }
}
