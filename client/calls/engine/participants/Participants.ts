import {
  type LocalVideoTrack,
  type Participant,
  type RemoteParticipant,
  type Room,
  RoomEvent,
  Track,
  type TrackPublication,
} from "livekit-client";
import { policyAllowsSubscription } from "../policy/roomPolicy.ts";
import { keepIfEqual } from "../room/callFacts.ts";
import { logCallRoster } from "../room/callLog.ts";
import type { ParticipantFields, PresenterFields } from "../room/CallRoomHandle.ts";
import type { EngineHost, EnginePart } from "../room/EnginePart.ts";
import { after, every, Reaction } from "../room/Reaction.ts";
import type { RoomRun } from "../room/RoomRun.ts";
import { isRoomConnected, isDisconnected } from "../room/roomState.ts";
import { onAudioTrackEnded } from "./audioTracks.ts";
import {
  endedParticipantMedia,
  initialParticipantMedia,
  readParticipantMedia,
  reconcileParticipantMedia,
  sameParticipantMedia,
  videoOf,
} from "./participantMedia.ts";
import type { ParticipantMediaMap, ParticipantMediaState } from "./ParticipantMediaState.ts";

interface AudioWatch {
  media: MediaStreamTrack;
  stop(): void;
}

const TICK_MS = 2000;
/** A track may become usable a moment after the event about it. */
const FOLLOW_UPS_MS = [250, 1000, 2500];
const LEFT_NOTE = "Покинул(а) звонок";

/** Joins the server's list of endpoints and the room's participants into what the screens show and play. */
export class Participants implements EnginePart {
  readonly #host: EngineHost;
  readonly #listWatch = new Reaction();
  readonly #audioWatches = new Map<string, Map<Track, AudioWatch>>();
  #media: ParticipantMediaMap = {};
  #connectedIds: readonly string[] = [];
  #speakers: readonly string[] = [];

  constructor(host: EngineHost) {
    this.#host = host;
  }

  fields(): ParticipantFields {
    return {
      participantMedia: this.#media,
      connectedParticipantIds: this.#connectedIds,
      activeSpeakerIdentities: this.#speakers,
    };
  }

  /** One screen is shown at a time: the own one, else the first of the list. */
  presenter(ownScreen: LocalVideoTrack | null): PresenterFields {
    const { selfParticipant, remoteParticipants } = this.#host.facts;
    if (selfParticipant && ownScreen) return { screenShareParticipant: selfParticipant, screenShareTrack: ownScreen };
    const published = (identity: string) =>
      videoOf(this.#participant(identity)?.getTrackPublication(Track.Source.ScreenShare));
    for (const screenOf of [published, (identity: string) => this.#media[identity]?.screenTrack]) {
      for (const endpoint of remoteParticipants) {
        const screenShareTrack = screenOf(endpoint.livekit_identity);
        if (screenShareTrack) return { screenShareParticipant: endpoint, screenShareTrack };
      }
    }
    return { screenShareParticipant: null, screenShareTrack: null };
  }

  applySubscriptions(): void {
    for (const identity of this.#host.room?.remoteParticipants.keys() ?? []) this.#subscribe(identity);
  }

  sync(): void {
    const { facts, room } = this.#host;
    this.#listWatch.to([facts.remoteParticipants, facts.cameraDemand, room], () => {
      if (facts.ended) return;
      this.#media = reconcileParticipantMedia(this.#media, facts.remoteParticipants);
      this.mediaRefreshed();
    });
  }

  roomCreated(run: RoomRun): void {
    this.#media = {};
    const follow = ({ identity, isLocal }: Participant) => {
      if (isLocal) return;
      this.#refresh(identity);
      for (const ms of FOLLOW_UPS_MS) after(ms, run.signal, () => this.#refresh(identity));
    };
    const log = (name: string, { identity }: Participant, publication?: TrackPublication) =>
      logCallRoster(this.#host.input.call, run.room, name, {
        participantIdentity: identity,
        publicationKind: publication?.kind,
        publicationSource: publication?.source,
        trackSid: publication?.trackSid,
      });

    run.on(RoomEvent.ParticipantConnected, (participant) => log("participant-connected", participant));
    run.on(RoomEvent.ParticipantDisconnected, (participant) => {
      log("participant-disconnected", participant);
      this.#hear(this.#speakers.filter((identity) => identity !== participant.identity));
      this.#watchAudio(participant.identity, undefined);
      this.#countHeads();
      this.#store(participant.identity, endedParticipantMedia(this.#media[participant.identity], LEFT_NOTE));
    });
    run.on(RoomEvent.TrackPublished, (publication, participant) => {
      log("track-published", participant, publication);
      follow(participant);
    });
    run.on(RoomEvent.TrackSubscribed, (track, publication, participant) => {
      // The library would ask each of a hundred receivers for its bitrate all the time, and nobody reads that.
      track.stopMonitor();
      log("track-subscribed", participant, publication);
      this.#refresh(participant.identity);
    });
    run.on(RoomEvent.TrackUnsubscribed, (_track, _publication, participant) => {
      follow(participant);
      // The publication lets go of its track only after this event.
      queueMicrotask(
        () => run.isCurrent && this.#participant(participant.identity) && this.#read(participant.identity),
      );
    });
    run.on(RoomEvent.TrackUnpublished, (_publication, participant) => follow(participant));
    run.on(RoomEvent.TrackMuted, (_publication, participant) => follow(participant));
    run.on(RoomEvent.TrackUnmuted, (_publication, participant) => follow(participant));
    run.on(RoomEvent.TrackStreamStateChanged, (_publication, _state, participant) => follow(participant));
    run.on(RoomEvent.TrackSubscriptionStatusChanged, (_publication, _status, participant) => follow(participant));
    run.on(RoomEvent.TrackSubscriptionPermissionChanged, (_publication, _status, participant) => follow(participant));
    // They come loudest first and several times a second. Who is louder just now changes nothing on the screen.
    run.on(RoomEvent.ActiveSpeakersChanged, (speakers) => {
      // The library goes on counting whoever was cut off in mid-sentence.
      const present = speakers.filter(({ isLocal, identity }) => isLocal || this.#participant(identity));
      this.#hear(present.map(({ identity }) => identity).sort());
    });
    every(TICK_MS, run.signal, () => {
      if (!isRoomConnected(run.room)) return;
      this.#countHeads();
      for (const identity of this.#knownIdentities()) this.#read(identity);
    });
  }

  mediaRefreshed(): void {
    this.#countHeads();
    for (const identity of this.#knownIdentities()) this.#refresh(identity);
  }

  roomLost(): void {
    this.#forgetRoom();
    this.#media = {};
  }

  roomClosing(): void {
    this.#forgetRoom();
  }

  left(): void {
    const held = this.#host.facts.ended ? Object.entries(this.#media) : [];
    this.#media = Object.fromEntries(held.map(([id, media]) => [id, endedParticipantMedia(media, "Звонок завершён")]));
  }

  #hear(speakers: readonly string[]): void {
    const identities = keepIfEqual(speakers, this.#speakers);
    if (identities !== this.#speakers) this.#host.changed();
    this.#speakers = identities;
  }

  #forgetRoom(): void {
    for (const identity of this.#audioWatches.keys()) this.#watchAudio(identity, undefined);
    this.#connectedIds = [];
    this.#speakers = [];
  }

  #participant(identity: string): RemoteParticipant | undefined {
    const { room } = this.#host;
    return room && !isDisconnected(room) ? room.remoteParticipants.get(identity) : undefined;
  }

  #knownIdentities(): Set<string> {
    const { facts, room } = this.#host;
    const listed = facts.remoteParticipants.map(({ livekit_identity }) => livekit_identity);
    return new Set([...listed, ...(room?.remoteParticipants.keys() ?? []), ...this.#audioWatches.keys()]);
  }

  #countHeads(): void {
    const { room } = this.#host;
    const present =
      room && !isDisconnected(room) ? [room.localParticipant.identity, ...room.remoteParticipants.keys()] : [];
    const identities = keepIfEqual([...new Set(present.filter(Boolean))], this.#connectedIds);
    if (identities !== this.#connectedIds) this.#host.changed();
    this.#connectedIds = identities;
  }

  #refresh(identity: string): void {
    this.#subscribe(identity);
    this.#read(identity);
  }

  #subscribe(identity: string): void {
    const { room, facts } = this.#host;
    const participant = this.#participant(identity);
    if (room && participant) applyRemoteSubscriptions(room, participant, facts.cameraDemand.includes(identity));
  }

  #read(identity: string): void {
    const { room, facts } = this.#host;
    const participant = this.#participant(identity);
    const endpoint = facts.remoteParticipants.find(({ livekit_identity }) => livekit_identity === identity);
    const held = this.#media[identity];
    this.#watchAudio(identity, participant);

    if (participant) {
      const isVisible = facts.cameraDemand.includes(identity);
      const sources = { endpoint, held, isVisible, isRoomConnected: isRoomConnected(room) };
      this.#store(identity, readParticipantMedia(participant, sources));
    } else if (endpoint && (endpoint.kind === "room" || held?.connectionState !== "ended"))
      // A room leaves by the server's list alone.
      this.#store(identity, initialParticipantMedia(endpoint));
    else if (held) this.#store(identity, endedParticipantMedia(held, LEFT_NOTE));
  }

  #store(identity: string, media: ParticipantMediaState): void {
    const held = this.#media[identity];
    if (held && sameParticipantMedia(held, media)) return;
    this.#media = { ...this.#media, [identity]: media };
    this.#host.changed();
  }

  /** A remote audio track can end without any event of the room. */
  #watchAudio(identity: string, participant: RemoteParticipant | undefined): void {
    const tracks: Track[] = [...(participant?.audioTrackPublications.values() ?? [])].flatMap(
      ({ track }) => track ?? [],
    );
    const watches = this.#audioWatches.get(identity) ?? new Map<Track, AudioWatch>();
    for (const [track, { media, stop }] of watches) {
      if (tracks.includes(track) && track.mediaStreamTrack === media) continue;
      stop();
      watches.delete(track);
    }
    for (const track of tracks) {
      if (watches.has(track)) continue;
      watches.set(track, { media: track.mediaStreamTrack, stop: onAudioTrackEnded(track, () => this.#read(identity)) });
    }
    if (watches.size > 0) this.#audioWatches.set(identity, watches);
    else this.#audioWatches.delete(identity);
  }
}

/** A conference subscribes to nothing by itself, not even to sound. */
function applyRemoteSubscriptions(room: Room, participant: RemoteParticipant, cameraWanted: boolean): void {
  for (const publication of participant.trackPublications.values()) {
    const { kind, source } = publication;
    const wanted =
      kind === Track.Kind.Audio || source === Track.Source.ScreenShare || (kind === Track.Kind.Video && cameraWanted);
    const allowed = policyAllowsSubscription(room, participant.identity, source, wanted);
    // `isDesired` would also be true while no wish has been sent at all.
    if (publication["subscribed"] !== allowed) publication.setSubscribed(allowed);
  }
}
