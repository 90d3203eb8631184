import type { CallEndpoint } from "../../../records/call.ts";
import type { Conference } from "../../../records/conference.ts";
import { countOf, type PluralForms } from "../../../look/plural.ts";
import type { AttendanceFreshness, ConferenceAttendance } from "../../../records/conferenceSession.ts";

/** Who is connected to a session, and how sure that is. */
export interface AttendanceSnapshot {
  readonly userIds: readonly string[];
  /** Absent while nothing is known. */
  readonly count?: number;
  readonly freshness: AttendanceFreshness;
}

export const UNKNOWN_ATTENDANCE: AttendanceSnapshot = { userIds: [], freshness: "unknown" };

const DOUBTS: Partial<Record<AttendanceFreshness, string>> = {
  updating: " · обновляется",
  unverified: " · не подтверждено",
};

const MEMBERS: PluralForms = ["участник", "участника", "участников"];
export const PEOPLE: PluralForms = ["человек", "человека", "человек"];
export const ROOMS: PluralForms = ["переговорная", "переговорные", "переговорных"];
export const IN_CALL: PluralForms = ["в звонке", "в звонке", "в звонке"];

export function attendanceSnapshot(ids: readonly string[], freshness: AttendanceFreshness): AttendanceSnapshot {
  const userIds = [...new Set(ids)].sort();
  return { userIds, count: userIds.length, freshness };
}

export function attendanceFromServer(record: ConferenceAttendance | undefined): AttendanceSnapshot | undefined {
  if (!record?.observed_at || record.freshness === "unknown") return undefined;
  return attendanceSnapshot(record.connected_user_ids ?? [], record.freshness === "current" ? "current" : "updating");
}

/** What the conference's own record tells before the server has been asked. */
export function attendanceFallback({ status, attendance, endpoints }: Conference): AttendanceSnapshot {
  if (status !== "ongoing") return attendanceSnapshot([], "current");
  return attendance || !endpoints
    ? UNKNOWN_ATTENDANCE
    : attendanceSnapshot(joinedUserIdsFromEndpoints(endpoints), "unverified");
}

/** A compact window's own connection and a meeting room's device are not people. */
export function joinedUserIdsFromEndpoints(
  endpoints: readonly CallEndpoint[],
  identities?: readonly string[],
): string[] {
  return endpoints.flatMap(({ user_id, state, left_at, livekit_identity: identity = "" }) => {
    const isPerson = user_id && !identity.endsWith(":desktop-mini") && !identity.startsWith("velmo-room:");
    return isPerson && state === "joined" && !left_at && (identities?.includes(identity) ?? true) ? user_id : [];
  });
}

export function attendanceLabel({ count, freshness }: Omit<AttendanceSnapshot, "userIds">): string {
  return count === undefined ? "— · уточняется" : `${count}${DOUBTS[freshness] ?? ""}`;
}

/** "7 участников · обновляется" */
export function attendancePhrase(
  { count, freshness }: Omit<AttendanceSnapshot, "userIds">,
  forms: PluralForms = MEMBERS,
): string {
  return count === undefined ? "Участники уточняются" : `${countOf(count, forms)}${DOUBTS[freshness] ?? ""}`;
}
