import type { Conference } from "../../../records/conference.ts";
import { isSameRecord } from "../../../records/sameRecord.ts";
import { useSlice } from "../../../runtime/context.ts";
import { defineResource, type AppRuntime } from "../../../runtime/runtime.ts";
import { defineSlice } from "../../../runtime/slice.ts";
import { attendanceSnapshot, UNKNOWN_ATTENDANCE, type AttendanceSnapshot } from "./attendanceRules.ts";
import { ConferenceAttendanceStore } from "./ConferenceAttendanceStore.ts";

/** What is shown of each session that was heard of. Change it through the store alone. */
export const attendance = defineSlice("attendance", "account", () => ({
  bySession: {} as Readonly<Record<string, AttendanceSnapshot>>,
}));

export const attendanceStore = defineResource(
  "attendanceStore",
  "account",
  (app) =>
    new ConferenceAttendanceStore((sessionId, next) => {
      const { bySession } = app.slice(attendance).get();
      if (isSameRecord(bySession[sessionId], next)) return;
      app.slice(attendance).set({ bySession: { ...bySession, [sessionId]: next } });
    }),
);

const NOBODY = attendanceSnapshot([], "current");

export function attendanceOf(app: AppRuntime, conference: Conference | undefined): AttendanceSnapshot {
  return select(app.slice(attendance).get(), conference);
}

/** Redraws when somebody comes or goes. */
export function useConferenceAttendance(conference: Conference | undefined): AttendanceSnapshot {
  return useSlice(attendance, (state) => select(state, conference));
}

function select({ bySession }: ReturnType<typeof attendance.initial>, conference: Conference | undefined) {
  if (conference && conference.status !== "ongoing") return NOBODY;
  return bySession[conference?.active_session_id ?? ""] ?? UNKNOWN_ATTENDANCE;
}
