import type { Call, CallEndpoint } from "../../../../records/call.ts";
import type { AttendanceFreshness } from "../../../../records/conferenceSession.ts";
import type { CallRoomHandle } from "../../../engine/room/CallRoomHandle.ts";

/** Who is connected to a conference, and how sure that is. */
export interface AttendanceSnapshot {
  userIds: readonly string[];
  /** Absent while nothing is known. */
  count?: number;
  freshness: AttendanceFreshness;
}

const UNKNOWN_ATTENDANCE: AttendanceSnapshot = { userIds: [], freshness: "unknown" };

const DOUBTS: Partial<Record<AttendanceFreshness, string>> = {
  updating: " · обновляется",
  unverified: " · не подтверждено",
};

/** The own media room knows best. While it is away, what it saw last stands in; before that, the record's word. */
export function selectAttendance(
  { endpoints, presentation_only }: Call,
  room: Pick<CallRoomHandle, "joined" | "roomState" | "connectedParticipantIds">,
  lastSeen?: AttendanceSnapshot,
): AttendanceSnapshot {
  if (room.joined && room.roomState === "connected" && !presentation_only)
    return attendanceSnapshot(joinedUserIdsFromEndpoints(endpoints ?? [], room.connectedParticipantIds), "current");
  if (lastSeen) return { ...lastSeen, freshness: "updating" };
  return endpoints ? attendanceSnapshot(joinedUserIdsFromEndpoints(endpoints), "unverified") : UNKNOWN_ATTENDANCE;
}

function attendanceSnapshot(ids: readonly string[], freshness: AttendanceFreshness): AttendanceSnapshot {
  const userIds = [...new Set(ids)].sort();
  return { userIds, count: userIds.length, freshness };
}

/** A compact window's own connection and a meeting room's device are not people. */
function joinedUserIdsFromEndpoints(endpoints: readonly CallEndpoint[], identities?: readonly string[]): string[] {
  return endpoints.flatMap(({ user_id, state, left_at, livekit_identity: identity = "" }) => {
    const isPerson = user_id && !identity.endsWith(":desktop-mini") && !identity.startsWith("velmo-room:");
    return isPerson && state === "joined" && !left_at && (identities?.includes(identity) ?? true) ? user_id : [];
  });
}

export function attendanceLabel({ count, freshness }: AttendanceSnapshot): string {
  return count === undefined ? "— · уточняется" : `${count}${DOUBTS[freshness] ?? ""}`;
}
