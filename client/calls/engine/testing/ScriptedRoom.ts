import { EventEmitter } from "node:events";
import { ConnectionState, type Room, RoomEvent, type RoomOptions, Track, TrackEvent } from "livekit-client";
import { FakeDevices } from "./FakeDevices.ts";
import { FakeTrack, kindOf } from "./fakeTracks.ts";

let lastSid = 0;

export class FakePublication {
  readonly trackSid = `TR_${++lastSid}`;
  readonly source: Track.Source;
  readonly kind: "audio" | "video";
  track: FakeTrack | undefined;
  options: unknown;
  subscribed: boolean | undefined;
  isMuted = false;
  isEnabled = true;
  /** What was last asked of the server. */
  videoRequest: { width?: number; height?: number; fps?: number; quality?: number } = {};
  onWish = () => {};

  constructor(source: Track.Source) {
    this.source = source;
    this.kind = kindOf(source);
  }

  get videoTrack() {
    return this.kind === "video" ? this.track : undefined;
  }

  get isSubscribed() {
    return this.track !== undefined;
  }

  setVideoDimensions = (size: Track.Dimensions) => void (this.videoRequest = { ...size, fps: this.videoRequest.fps });
  setVideoQuality = (quality: number) => void (this.videoRequest = { quality, fps: this.videoRequest.fps });
  setVideoFPS = (fps: number) => void (this.videoRequest.fps = fps);

  setSubscribed(subscribed: boolean): void {
    this.subscribed = subscribed;
    queueMicrotask(this.onWish);
  }
}

class FakeParticipant {
  readonly trackPublications = new Map<string, FakePublication>();
  readonly identity: string;
  protected readonly room: ScriptedRoom;
  isLocal = false;
  audioLevel = 0;

  constructor(room: ScriptedRoom, identity: string) {
    this.room = room;
    this.identity = identity;
  }

  get audioTrackPublications() {
    return new Map([...this.trackPublications].filter(([, { kind }]) => kind === "audio"));
  }

  get videoTrackPublications() {
    return new Map([...this.trackPublications].filter(([, { kind }]) => kind === "video"));
  }

  get isMicrophoneEnabled() {
    return this.getTrackPublication(Track.Source.Microphone)?.isMuted === false;
  }

  get isCameraEnabled() {
    return this.getTrackPublication(Track.Source.Camera)?.isMuted === false;
  }

  getTrackPublication(source: Track.Source) {
    return this.trackPublications.values().find((publication) => publication.source === source);
  }

  setMuted(publication: FakePublication, muted: boolean): void {
    publication.isMuted = muted;
    this.room.emit(muted ? RoomEvent.TrackMuted : RoomEvent.TrackUnmuted, publication, this);
  }
}

export class FakeRemoteParticipant extends FakeParticipant {
  /** Its track arrives whenever it is subscribed to, and goes when it is not. */
  publish(source: Track.Source): FakePublication {
    const publication = new FakePublication(source);
    publication.subscribed = this.room.connectOptions?.autoSubscribe ?? true;
    publication.onWish = () => this.#deliver(publication);
    this.trackPublications.set(publication.trackSid, publication);
    this.room.emit(RoomEvent.TrackPublished, publication, this);
    this.#deliver(publication);
    return publication;
  }

  unpublish(publication: FakePublication): void {
    publication.subscribed = false;
    this.#deliver(publication);
    this.trackPublications.delete(publication.trackSid);
    this.room.emit(RoomEvent.TrackUnpublished, publication, this);
  }

  #deliver(publication: FakePublication): void {
    if (publication.subscribed && !publication.track) {
      publication.track = Object.assign(new FakeTrack(publication.source), { sid: publication.trackSid });
      this.room.emit(RoomEvent.TrackSubscribed, publication.track, publication, this);
    } else if (!publication.subscribed && publication.track) {
      this.room.emit(RoomEvent.TrackUnsubscribed, publication.track, publication, this);
      publication.track.stop();
      publication.track = undefined;
    }
  }
}

export class FakeLocalParticipant extends FakeParticipant {
  override isLocal = true;
  /** The next publications fail, one with each of these. */
  readonly publishFailures: Error[] = [];
  readonly sentData: { payload: Uint8Array; options: unknown }[] = [];

  async publishTrack(track: FakeTrack, options?: unknown): Promise<FakePublication> {
    await Promise.resolve();
    const failure = this.publishFailures.shift();
    if (failure) throw failure;
    const publication = Object.assign(new FakePublication(track.source), { track, options, isMuted: track.isMuted });
    track.sid = publication.trackSid;
    track.on(TrackEvent.Muted, () => this.setMuted(publication, true));
    track.on(TrackEvent.Unmuted, () => this.setMuted(publication, false));
    this.trackPublications.set(publication.trackSid, publication);
    this.room.emit(RoomEvent.LocalTrackPublished, publication, this);
    return publication;
  }

  async unpublishTrack(track: FakeTrack, stop = this.room.options.stopLocalTrackOnUnpublish ?? true): Promise<void> {
    const publication = this.trackPublications.values().find((held) => held.track === track);
    if (!publication) return;
    if (stop) track.stop();
    this.trackPublications.delete(publication.trackSid);
    this.room.emit(RoomEvent.LocalTrackUnpublished, publication, this);
  }

  async createScreenTracks(): Promise<FakeTrack[]> {
    return [new FakeTrack(Track.Source.ScreenShare, await this.room.devices.open({ video: true }, "screen"))];
  }

  async publishData(payload: Uint8Array, options: unknown): Promise<void> {
    this.sentData.push({ payload, options });
  }
}

/** Stands in for the media library's room. It does nothing by itself: a test says what the server does. */
export class ScriptedRoom extends EventEmitter {
  readonly name = "room-1";
  readonly localParticipant = new FakeLocalParticipant(this, "me:laptop");
  readonly remoteParticipants = new Map<string, FakeRemoteParticipant>();
  readonly options: RoomOptions;
  readonly devices: FakeDevices;
  state = ConnectionState.Disconnected;
  address = "";
  token = "";
  connectOptions: { autoSubscribe?: boolean } | undefined;
  outputDeviceId = "default";
  /** Whether media flows, whatever becomes of the signalling. */
  iceState: RTCIceConnectionState = "connected";
  readonly engine = Object.assign(new EventEmitter(), {
    pcManager: {
      publisher: { getStats: async () => new Map<string, unknown>(), getICEConnectionState: () => this.iceState },
    },
  });
  #connecting: PromiseWithResolvers<void> | undefined;

  constructor(options: RoomOptions = {}, devices = new FakeDevices()) {
    super();
    this.setMaxListeners(100);
    this.options = options;
    this.devices = devices;
  }

  get asRoom(): Room {
    return this as unknown as Room;
  }

  async prepareConnection(): Promise<void> {}

  async connect(address: string, token: string, options?: { autoSubscribe?: boolean }): Promise<void> {
    Object.assign(this, { address, token, connectOptions: options });
    await Promise.resolve();
    this.#connecting = Promise.withResolvers();
    this.become(ConnectionState.Connecting);
    return this.#connecting.promise;
  }

  async disconnect(stopTracks = true): Promise<void> {
    await Promise.resolve();
    this.#connecting?.reject(new Error("Client initiated disconnect"));
    this.drop(stopTracks);
  }

  getActiveDevice(): string {
    return this.outputDeviceId;
  }

  async switchActiveDevice(_kind: MediaDeviceKind, deviceId: string): Promise<boolean> {
    if (!this.devices.list.some((device) => device.deviceId === deviceId))
      throw new DOMException("Requested device not found", "NotFoundError");
    this.outputDeviceId = deviceId;
    return true;
  }

  become(state: ConnectionState): void {
    this.state = state;
    this.emit(RoomEvent.ConnectionStateChanged, state);
  }

  accept(): void {
    this.emit(RoomEvent.SignalConnected);
    this.become(ConnectionState.Connected);
    this.emit(RoomEvent.Connected);
    this.#connecting?.resolve();
  }

  /** Like the library, reports a disconnection first and the reason afterwards. */
  refuse(error: Error): void {
    this.drop();
    this.#connecting?.reject(error);
  }

  /** The connection is lost for good. */
  drop(stopTracks = true): void {
    if (this.state === ConnectionState.Disconnected) return;
    for (const { track } of this.localParticipant.trackPublications.values())
      if (track) void this.localParticipant.unpublishTrack(track, stopTracks);
    this.remoteParticipants.clear();
    this.become(ConnectionState.Disconnected);
    this.emit(RoomEvent.Disconnected);
  }

  enter(identity: string): FakeRemoteParticipant {
    const participant = new FakeRemoteParticipant(this, identity);
    this.remoteParticipants.set(identity, participant);
    this.emit(RoomEvent.ParticipantConnected, participant);
    return participant;
  }

  exit(participant: FakeRemoteParticipant): void {
    this.remoteParticipants.delete(participant.identity);
    for (const publication of participant.trackPublications.values()) participant.unpublish(publication);
    this.emit(RoomEvent.ParticipantDisconnected, participant);
  }
}
