/*
 * Builds the set of commands that act on the members of all rooms. Most of them take a name, find
 * the pages or tracks that belong to it and throw if there are none, so a caller learns that
 * nothing was done. Others address a room by its name or everyone at once, and do not throw when
 * they find nobody. The views at the end turn members into plain data.
 */
import { DisconnectReason, TrackSource } from "@livekit/protocol";
import type { MediaPermissions } from "../mediaTokens.ts";
import type { Member } from "./Member.ts";
import { PageMember } from "./PageMember.ts";
import { PlayedMember, type PlayedPart } from "./PlayedMember.ts";
import type { Rooms } from "./Room.ts";
import type { Track } from "./Track.ts";

export type SourceName = "microphone" | "camera" | "screen_share" | "screen_share_audio" | "unknown";

export interface MemberView {
  identity: string;
  /** `packets` counts what has reached the server. */
  tracks: { source: SourceName; muted: boolean; packets: number }[];
  subscriptions: { identity: string; source: SourceName }[];
}

export type Commands = ReturnType<typeof createCommands>;

/** What the process that started the forwarder can ask of it. */
export function createCommands(rooms: Rooms) {
  // The colon ends the name on both sides: "u1" finds "u1" and "u1:2" but not "u12".
  const named = (who: string) => rooms.members().filter(({ identity }) => `${identity}:`.startsWith(`${who}:`));

  function eachPage(who: string, act: (page: PageMember) => void): void {
    const pages = named(who).filter((member) => member instanceof PageMember);
    if (pages.length === 0) throw new Error(`No page of ${who} is in a room`);
    // The list is complete before the first call, so an act may remove its page from the room.
    pages.forEach(act);
  }

  function eachTrack(who: string, source: SourceName, act: (track: Track) => void): void {
    const tracks = named(who).flatMap((member) => [...member.tracks].filter((track) => sourceOf(track) === source));
    if (tracks.length === 0) throw new Error(`${who} publishes no ${source}`);
    tracks.forEach(act);
  }

  return {
    play(room: string, parts: PlayedPart[]): void {
      const players = rooms.membersOf(room).filter((member) => member instanceof PlayedMember);
      // Players without a part leave before the others perform, so an empty list of parts clears
      // the room of them.
      for (const player of players) if (!parts.some(({ identity }) => identity === player.identity)) player.leave();
      for (const part of parts) {
        const player = players.find(({ identity }) => identity === part.identity);
        // A player who is there already is kept and merely gets its new part. A new one has
        // entered the room by the time it performs.
        (player ?? new PlayedMember(rooms, room, part)).perform(part);
      }
    },
    /** Whether they were there. */
    remove(room: string, identity: string): boolean {
      // Finds played members as well as pages, and needs the exact identity, unlike the commands
      // that take a name.
      const member = rooms.membersOf(room).find((each) => each.identity === identity);
      member?.kick(DisconnectReason.PARTICIPANT_REMOVED);
      return member !== undefined;
    },
    cutEveryone(): void {
      for (const member of rooms.members()) if (member instanceof PageMember) member.cutSocket();
    },
    cutSocket: (who: string) => eachPage(who, (page) => page.cutSocket()),
    cutMedia: (who: string) => eachPage(who, (page) => page.cutMedia()),
    kick: (who: string, reason: number = DisconnectReason.PARTICIPANT_REMOVED) =>
      eachPage(who, (page) => page.kick(reason)),
    // The tracks were collected beforehand, so taking one off the air does not disturb the loop.
    unpublish: (who: string, source: SourceName) => eachTrack(who, source, (track) => track.owner.takeOffAir(track)),
    mute: (who: string, source: SourceName) =>
      eachTrack(who, source, ({ owner, info }) => {
        owner.send({ case: "mute", value: { sid: info.sid, muted: true } });
        // Set without waiting for the page to obey, so that the track stops passing packets on at
        // once.
        info.muted = true;
        owner.announce();
      }),
    speak(who: string): void {
      const speakers = named(who);
      if (speakers.length === 0) throw new Error(`${who} is in no room`);
      for (const speaker of speakers) speaker.speak(0.5);
    },
    dropPackets: (who: string, share: number) => eachPage(who, (page) => (page.lossShare = share)),
    setPermissions: (who: string, permissions: MediaPermissions) =>
      eachPage(who, (page) => page.setPermissions(permissions)),
    // The recording belongs to the room, so everyone in it is told, not just the page named.
    setRecording: (who: string, isRecording: boolean) => eachPage(who, ({ room }) => room.setRecording(isRecording)),
    members: (who?: string) => (who ? named(who) : rooms.members()).map(viewOf),
  };
}

/**
 * Subscriptions are not kept with the member: they are the tracks of others that have an outlet
 * for it.
 */
function viewOf(member: Member): MemberView {
  return {
    identity: member.identity,
    tracks: [...member.tracks].map((track) => ({
      source: sourceOf(track),
      muted: track.info.muted,
      packets: track.packets,
    })),
    subscriptions: member
      .tracksOfOthers()
      .filter(({ outlets }) => outlets.has(member))
      .map((track) => ({ identity: track.owner.identity, source: sourceOf(track) })),
  };
}

function sourceOf({ info }: Track): SourceName {
  // A numeric enum also maps its values back to names, so SCREEN_SHARE_AUDIO becomes
  // "screen_share_audio".
  return TrackSource[info.source].toLowerCase() as SourceName;
}
