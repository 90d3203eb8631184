import type { Conference } from "../../records/conference.ts";
import { useConferenceAttendance } from "../state/conferences/attendance.ts";
import { attendancePhrase } from "../state/conferences/attendanceRules.ts";
import "./AttendanceBadge.css";

/** How many people a call in this chat would bring the user to. */
export function AttendanceBadge({ conference }: { conference: Conference }) {
  const attendance = useConferenceAttendance(conference);
  const { count, freshness } = attendance;
  const isDoubtful = freshness === "updating" || freshness === "unverified";
  const phrase = attendancePhrase(attendance);
  return (
    <span className="badge badge-small" role="img" aria-label={phrase} title={phrase}>
      {count ?? "—"}
      {isDoubtful && " ·"}
    </span>
  );
}
