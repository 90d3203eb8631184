import type { AttendanceSnapshot } from "../../calls/state/conferences/attendanceRules.ts";
import type { Conference } from "../../records/conference.ts";

/** What is known of one person's microphone. */
export interface ParticipantMicState {
  readonly muted: boolean;
  /** There is none to speak of. */
  readonly inactive: boolean;
  readonly label: string;
}

/** What the room hears comes before what the server was told. `mutedByUser` is the room's report. */
export function conferenceParticipantMicState(
  { endpoints = [], participants = [] }: Conference,
  userId: string,
  { freshness, userIds }: AttendanceSnapshot,
  mutedByUser: Readonly<Record<string, boolean>>,
): ParticipantMicState {
  if (freshness !== "current" || !userIds.includes(userId)) {
    return { muted: true, inactive: true, label: "Не в звонке" };
  }
  const devices = endpoints.filter(({ user_id, state }) => user_id === userId && state === "joined");
  const person = participants.find(({ user_id }) => user_id === userId);
  const muted =
    mutedByUser[userId] ??
    (devices.length > 0
      ? devices.every(({ microphone_muted }) => microphone_muted === true)
      : person?.microphone_muted === true);
  return { muted, inactive: false, label: muted ? "Микрофон выключен" : "Микрофон включён" };
}
