import { useState } from "react";
import type { Call } from "../../../../records/call.ts";
import { isSameRecord } from "../../../../records/sameRecord.ts";
import type { CallRoomHandle } from "../../../engine/room/CallRoomHandle.ts";
import { isConferenceRoom } from "../../../engine/room/joinRules.ts";
import { type AttendanceSnapshot, selectAttendance } from "./attendanceRules.ts";

/** A direct call has no attendance. */
export function useAttendance(call: Call, room: CallRoomHandle): AttendanceSnapshot | undefined {
  const [lastSeen, remember] = useState<AttendanceSnapshot>();
  if (!isConferenceRoom(call)) return undefined;
  const attendance = selectAttendance(call, room, lastSeen);
  if (attendance.freshness === "current" && !isSameRecord(lastSeen, attendance)) remember(attendance);
  return attendance;
}
