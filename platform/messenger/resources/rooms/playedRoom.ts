/*
 * Plays the computer of one sample room, so that invitations are answered without a real device.
 * It gives the room a made-up computer and then works purely by listening: a room change may lead
 * to a delayed "joined", and a departure from a meeting may lead to the room's own.
 */
import { setTimeout as sleep } from "node:timers/promises";
import type { Messenger } from "../../messenger.ts";
import { SAMPLE_ROOMS } from "../../sample/facts.ts";
import { canPlayCalls } from "../../sample/playedPeople.ts";
import { castPlayedParts } from "../calls/callNews.ts";
import { joinedEndpoints } from "../calls/storedCall.ts";
import { findSession, runningSession } from "../conferences/storedConference.ts";
import { changePart, dismissRoom } from "./roomCourse.ts";
import { newCode, storedRooms, type StoredRoom } from "./storedRoom.ts";

/**
 * Both waits are multiplied by settings.answerPace: at 0.5 the answer comes after 1500 ms.
 */
const ANSWER_MS = 3000;
const FAREWELL_MS = 3000;

/** One sample room has people in it who agree to every invitation, so that one person alone can try it. */
export function playedRoom(messenger: Messenger): void {
  const { happenings, settings, closing } = messenger;
  const room = storedRooms(messenger).get(SAMPLE_ROOMS.ladoga.id);
  if (!room) return;
  // A played computer left from before is dropped first, so it does not stay where calls cannot be
  // played. A real computer is kept and not replaced.
  if (room.computer?.isPlayed) room.computer = undefined;
  if (!room.computer && canPlayCalls(messenger)) {
    const details = { id: "made-up", seenAt: 0, healthCode: "ok", grants: new Map() };
    room.computer = { ...details, room, enrollmentCode: newCode(), isPlayed: true };
  }

  function after(milliseconds: number, act: () => void): void {
    // The timer does not keep the process alive, and nothing is done once the messenger is
    // closing.
    void sleep(milliseconds * settings.answerPace, undefined, { ref: false }).then(() => !closing.aborted && act());
  }

  happenings.on("roomChanged", (changed: StoredRoom) => {
    const { part, computer } = changed;
    const found = part && findSession(messenger, part.session_id);
    if (!computer?.isPlayed || !found) return;
    // Set directly, because changePart() would emit "roomChanged" again from inside this listener,
    // without end.
    part.acknowledged_revision = part.revision;
    castPlayedParts(messenger, found.session);
    if (part.state !== "invited") return;
    after(ANSWER_MS, () => {
      // Much can happen during the wait: the invitation may be withdrawn, the part replaced, or
      // the computer changed. Several changes while invited start several waits, and the first to
      // join makes the others do nothing.
      const isCurrent = changed.part === part && changed.computer === computer && part.state === "invited";
      if (isCurrent) changePart(messenger, changed, { state: "joined", camera_enabled: true }, true);
    });
  });

  // It does not sit on in a meeting that everybody else has left.
  happenings.on("conferenceLeft", (conference) => {
    after(FAREWELL_MS, () => {
      // Looked up only after the wait, so somebody who comes back in time keeps the room in the
      // meeting.
      const session = runningSession(conference);
      const isAlone = session && joinedEndpoints(session).length === 0;
      if (isAlone && room.computer?.isPlayed && room.part?.session_id === session.id) dismissRoom(messenger, room);
    });
  });
}
