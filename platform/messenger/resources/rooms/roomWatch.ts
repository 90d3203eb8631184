/*
 * Checks about once a second the rooms that take part in a meeting, ends the part when the meeting
 * is over or the computer stays silent too long, and marks a shorter silence as reconnecting. The
 * rounds stop when no room takes part and start again on roomChanged or conferenceEnded. A change
 * of the spaces removes rooms whose space is gone.
 */
import { isRoomParticipantAdmitted } from "../../../../shared/rooms/roomRecords.ts";
import type { Messenger } from "../../messenger.ts";
import { findSession } from "../conferences/storedConference.ts";
import { announceRoom, finishPart } from "./roomCourse.ts";
import { withdrawComputer } from "./roomDevices.ts";
import { isTakingPart, SILENT_AFTER_MS, silenceOf, storedRooms, type StoredRoom } from "./storedRoom.ts";

const ROUND_MS = 1000;

/** Takes rooms out of meetings that are over, and those whose computers have gone silent. */
export function roomWatch(messenger: Messenger): void {
  const { happenings, closing, settings, organisation } = messenger;
  const rooms = storedRooms(messenger);
  let nextRound: NodeJS.Timeout | undefined;

  function inspect(room: StoredRoom): void {
    const { part } = room;
    if (!part || !isTakingPart(room)) return;
    const silence = silenceOf(room);
    const isOver = findSession(messenger, part.session_id)?.session.endedAt !== undefined;
    // With vanishSeconds at 60, an admitted part turns to reconnecting after 25 seconds of silence
    // and ends after 85.
    if (isOver || silence > SILENT_AFTER_MS + settings.vanishSeconds * 1000) finishPart(messenger, room);
    else if (silence > SILENT_AFTER_MS && isRoomParticipantAdmitted(part) && part.state !== "reconnecting") {
      part.state = "reconnecting";
      announceRoom(messenger, room);
    }
  }

  function makeRound(): void {
    clearTimeout(nextRound);
    nextRound = undefined;
    if (closing.aborted) return;
    rooms.forEach(inspect);
    planRound();
  }

  function planRound(): void {
    // One timer at most is pending, so a burst of events cannot multiply the rounds.
    if (rooms.values().some(isTakingPart)) nextRound ??= setTimeout(makeRound, ROUND_MS).unref();
  }

  // The meetings of the last run are over.
  makeRound();
  happenings.on("roomChanged", planRound).on("conferenceEnded", makeRound);
  happenings.on("spaceChanged", () => {
    for (const room of rooms.values()) {
      if (organisation.spaces.has(room.spaceId)) continue;
      withdrawComputer(messenger, room);
      rooms.delete(room.id);
    }
  });
}
