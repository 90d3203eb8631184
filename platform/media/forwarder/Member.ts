/*
 * Keeps what every kind of room member has in common: a place in the room, published tracks, and
 * the news that others get about them. A member holds its room from construction on, but is
 * present only between enter and leave, and the room's set of members alone decides that. Tracks
 * spread by notice when they or a listener arrive, and are withdrawn through their outlets.
 * Subclasses supply the delivery of signals and data.
 */
import { ConnectionQuality, DisconnectReason, ParticipantInfo, ParticipantInfo_State } from "@livekit/protocol";
import type { MediaPermissions } from "../mediaTokens.ts";
import type { ChannelLabel } from "./Link.ts";
import type { Room, Rooms } from "./Room.ts";
import { newSid, type Signal } from "./signals.ts";
import type { Track } from "./Track.ts";

export interface Entrant {
  room: string;
  identity: string;
  name: string;
  metadata: string;
  permissions: Required<MediaPermissions>;
}

/** Somebody in a room. */
export abstract class Member {
  readonly sid = newSid("PA");
  readonly identity: string;
  readonly permissions: Required<MediaPermissions>;
  readonly room: Room;
  readonly tracks = new Set<Track>();
  readonly #entrant: Entrant;
  readonly #rooms: Rooms;
  readonly #joinedAt = BigInt(Math.floor(Date.now() / 1000));
  #version = 0;
  #level = 0;
  #wasSpeaking = false;
  #wasLost = false;
  #departure = DisconnectReason.UNKNOWN_REASON;

  constructor(rooms: Rooms, entrant: Entrant) {
    this.identity = entrant.identity;
    this.permissions = entrant.permissions;
    // The room is held here and released in leave, so a member that never enters still has to
    // leave. Inside hold the member is unfinished: info would fail, since #entrant is set only
    // below.
    this.room = rooms.hold(entrant.room, this);
    this.#entrant = entrant;
    this.#rooms = rooms;
  }

  abstract send(signal: Signal): void;
  abstract sendData(label: ChannelLabel, bytes: Uint8Array): void;
  /** Someone else has a track on the air. */
  abstract notice(track: Track): void;
  abstract unsubscribe(track: Track): void;

  get isPresent(): boolean {
    return this.room.members.has(this);
  }

  /** Nothing comes from them any more. */
  get isLost(): boolean {
    return false;
  }

  others(): Member[] {
    return [...this.room.members].filter((member) => member !== this);
  }

  tracksOfOthers(): Track[] {
    return this.others().flatMap(({ tracks }) => [...tracks]);
  }

  info(): ParticipantInfo {
    return new ParticipantInfo({
      sid: this.sid,
      identity: this.identity,
      name: this.#entrant.name,
      metadata: this.#entrant.metadata,
      joinedAt: this.#joinedAt,
      version: this.#version,
      permission: this.permissions,
      tracks: [...this.tracks].map(({ info }) => info),
      state: this.isPresent ? ParticipantInfo_State.ACTIVE : ParticipantInfo_State.DISCONNECTED,
      disconnectReason: this.#departure,
    });
  }

  announce(audience = this.others()): void {
    this.#version += 1;
    const participants = [this.info()];
    for (const member of audience) member.send({ case: "update", value: { participants } });
  }

  /** `welcome` runs once they are in, before they hear anything else. */
  protected enter(welcome?: () => void): void {
    const twin = this.others().find(({ identity }) => identity === this.identity);
    // The twin goes before the newcomer is added, so that the room never has two members of one
    // identity and the others hear of the departure first.
    twin?.kick(DisconnectReason.DUPLICATE_IDENTITY);
    this.room.members.add(this);
    welcome?.();
    this.announce();
    this.room.announce();
    for (const track of this.tracksOfOthers()) this.notice(track);
  }

  publish(track: Track): void {
    this.tracks.add(track);
    // The others learn of the publication before notice can lead to a subscription that refers to
    // it.
    this.announce();
    for (const member of this.others()) member.notice(track);
  }

  unpublish(track: Track): void {
    // A track that is already gone ends here, so a repeated call neither unsubscribes nor
    // announces again.
    if (!this.tracks.delete(track)) return;
    // An unsubscribe may take its member out of this map during the loop, as Downlink.remove does;
    // a Map's iterator allows that.
    for (const member of track.outlets.keys()) member.unsubscribe(track);
    this.announce();
  }

  /** Unpublishes a track that its owner did not give up. */
  takeOffAir(track: Track): void {
    this.send({ case: "trackUnpublished", value: { trackSid: track.info.sid } });
    this.unpublish(track);
  }

  kick(reason: DisconnectReason): void {
    // The reason is sent first, while the member is still in the room.
    this.send({ case: "leave", value: { reason } });
    this.leave(reason);
  }

  leave(reason = DisconnectReason.UNKNOWN_REASON): void {
    // This comes before the check for presence, because a member that never entered holds the room
    // too.
    this.#rooms.release(this.#entrant.room, this);
    if (!this.room.members.delete(this)) return;
    // Set before the announcements below, since info reads it and they tell the others why the
    // member left.
    this.#departure = reason;
    // The outlets are dropped directly, without unsubscribe: whoever is leaving needs no new offer
    // for each track.
    for (const track of this.tracksOfOthers()) track.outlets.delete(this);
    for (const track of this.tracks) this.unpublish(track);
    this.announce();
    this.room.announce();
  }

  /** `level` is from 0 to 1. */
  speak(level: number): void {
    // Keeps the loudest level since the last report, which sets it back to 0. After 0.2, 0.7 and
    // 0.4 the report says 0.7.
    this.#level = Math.max(this.#level, level);
  }

  reportQuality(): void {
    const { sid: participantSid, isLost } = this;
    // Only a change is told, and the member concerned hears it too.
    if (isLost === this.#wasLost) return;
    this.#wasLost = isLost;
    const quality = isLost ? ConnectionQuality.LOST : ConnectionQuality.EXCELLENT;
    const value = { updates: [{ participantSid, quality }] };
    for (const member of this.room.members) member.send({ case: "connectionQuality", value });
  }

  reportSpeaking(): void {
    const speaker = { sid: this.sid, level: this.#level, active: this.#level > 0 };
    // Silence is reported once, so that the others see the speaking end. Levels of 0.4, 0 and 0 in
    // three rounds send an active report, an inactive one and then nothing.
    if (speaker.active || this.#wasSpeaking) {
      for (const member of this.room.members) member.send({ case: "speakersChanged", value: { speakers: [speaker] } });
    }
    this.#wasSpeaking = speaker.active;
    this.#level = 0;
  }
}
