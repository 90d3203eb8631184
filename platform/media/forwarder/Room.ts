/*
 * Keeps the rooms by name, and in each the members to whom its news goes. Holding a room and being
 * in it are separate: the first hold creates it, and the release by the last holder forgets it.
 */
import { Room as RoomInfo } from "@livekit/protocol";
import type { Member } from "./Member.ts";
import { newSid } from "./signals.ts";

export class Room {
  readonly members = new Set<Member>();
  readonly info: RoomInfo;

  constructor(name: string) {
    this.info = new RoomInfo({ sid: newSid("RM"), name });
  }

  setRecording(isRecording: boolean): void {
    this.info.activeRecording = isRecording;
    this.announce();
  }

  announce(): void {
    this.info.numParticipants = this.members.size;
    for (const member of this.members) member.send({ case: "roomUpdate", value: { room: this.info } });
  }
}

/** A room is there for as long as someone is in it or on the way in. */
export class Rooms {
  readonly #held = new Map<string, { room: Room; holders: Set<Member> }>();

  hold(name: string, member: Member): Room {
    const entry = this.#held.get(name) ?? { room: new Room(name), holders: new Set<Member>() };
    this.#held.set(name, entry);
    entry.holders.add(member);
    return entry.room;
  }

  release(name: string, member: Member): void {
    const holders = this.#held.get(name)?.holders;
    // A second release by the same member changes nothing, as delete then returns false.
    if (holders?.delete(member) && holders.size === 0) this.#held.delete(name);
  }

  membersOf(name: string): Member[] {
    // A copy, so callers can make members leave while they loop over it. Holders who have not
    // entered are missing from it.
    return [...(this.#held.get(name)?.room.members ?? [])];
  }

  members(): Member[] {
    return [...this.#held.keys()].flatMap((name) => this.membersOf(name));
  }
}
