import { clockDigits } from "../../core/dates/shortDateRules.ts";
import { type Call, type CallMember, isEndedCallStatus } from "../../records/call.ts";
import type { Conference } from "../../records/conference.ts";
import { attendancePhrase, type AttendanceSnapshot } from "./conferences/attendanceRules.ts";

export function callMemberName({ display_name, phone_hint, user_id }: CallMember): string {
  return display_name || phone_hint || user_id;
}

export function callTitle(call: Call, userId: string): string {
  const others = call.participants.filter(({ user_id }) => user_id !== userId);
  const present = others.filter(({ state }) => state === "joined" || state === "ringing");
  return (
    (present.length > 0 && !isEndedCallStatus(call) ? present : others).slice(0, 2).map(callMemberName).join(", ") ||
    "Звонок"
  );
}

/** "Марина Ларина · видео" */
export function callTitleWithKind(call: Call, userId: string): string {
  return `${callTitle(call, userId)} · ${call.kind === "video" ? "видео" : "аудио"}`;
}

/** Either field may be empty while the other tells. */
export function recordingStatus({ recording_status: status, recording }: Conference): string | undefined {
  return status || recording?.status;
}

export function conferenceTitle({ title }: Pick<Conference, "title">): string {
  return title?.trim() || "Конференция";
}

export function callStartedAt(call: Call): string | undefined {
  return call.answered_at || call.created_at;
}

/** A compact window's own connection is nobody new. */
export function callParticipantCount({ endpoints = [], participants }: Call): number {
  const devices = endpoints.filter((one) => one.state === "joined" && !one.livekit_identity?.endsWith(":desktop-mini"));
  return devices.length || participants.filter(({ state }) => state === "joined").length || 1;
}

/** A conference brings its attendance. */
export function activeCallSubtitle(call: Call, now: number, attendance?: AttendanceSnapshot): string {
  if (call.status === "ringing") return "Ожидание ответа";
  return `${callParticipantCountLabel(call, attendance)} · ${formatCallElapsed(callStartedAt(call), now)}`;
}

/** "Запись · 2 участника": in this order, since small windows cut it short, and nobody is to be recorded unawares. */
export function callParticipantCountLabel(call: Call, attendance?: AttendanceSnapshot): string {
  const people = attendancePhrase(attendance ?? { count: callParticipantCount(call), freshness: "current" });
  return call.is_recorded ? `Запись · ${people}` : people;
}

export function formatCallElapsed(start: string | undefined, now: number): string {
  const seconds = Math.max(Math.floor((now - Date.parse(start ?? "")) / 1000) || 0, 0);
  const hours = Math.floor(seconds / 3600);
  return clockDigits(...(hours > 0 ? [hours] : []), Math.floor(seconds / 60) % 60, seconds % 60);
}
