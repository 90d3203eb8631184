import type { Conference } from "../../records/conference.ts";
import type { AttendanceFreshness } from "../../records/conferenceSession.ts";
import { useConferenceAttendance } from "../state/conferences/attendance.ts";
import { attendancePhrase } from "../state/conferences/attendanceRules.ts";
import "./AttendanceBadge.css";

const DOUBTS: Partial<Record<AttendanceFreshness, string>> = {
  updating: "Обновляем число участников",
  unverified: "Число участников не подтверждено",
};

/** How many people a call in this chat would bring the user to. */
export function AttendanceBadge({ conference }: { conference: Conference }) {
  const attendance = useConferenceAttendance(conference);
  const { count, freshness } = attendance;
  const doubt = DOUBTS[freshness];
  const phrase = count === undefined ? "Число участников · уточняется" : attendancePhrase(attendance);
  return (
    <span className="badge badge-small" role="img" aria-label={phrase} title={doubt}>
      {count ?? "—"}
      {doubt && " ·"}
    </span>
  );
}
