import { occurrenceStatusLabel } from "../schedule/occurrenceRules.ts";
import type { CallHistoryEntry, CallStatus } from "../../records/call.ts";
import type { ConferenceOccurrence } from "../../records/conferencePlan.ts";
import type { ConferenceSessionSummary } from "../../records/conferenceSession.ts";
import { formatDurationSeconds, sessionStart } from "./sessionTexts.ts";

export type HistoryFilter = "all" | "conferences" | "calls";

export interface HistoryItem {
  readonly id: string;
  readonly title: string;
  /** The instant that it is sorted by. */
  readonly at: string;
  readonly kind: "audio" | "video" | "conference";
  readonly subtitle: string;
  readonly duration: string;
  readonly target: { readonly callId: string } | { readonly sessionId: string } | { readonly occurrenceId: string };
}

interface HistorySources {
  readonly calls: readonly CallHistoryEntry[];
  readonly sessions: readonly ConferenceSessionSummary[];
  readonly occurrences: readonly ConferenceOccurrence[];
}

const CALL_STATUSES: Partial<Record<CallStatus, string>> = {
  ended: "завершён",
  missed: "пропущен",
  declined: "отклонён",
  cancelled: "отменён",
};

/** All that is over, newest first. A meeting that was held stands there once, as its session. */
export function callHistoryItems({ calls, sessions, occurrences }: HistorySources): HistoryItem[] {
  const held = new Set(sessions.map(({ id }) => id));
  return [
    ...calls.filter(({ status }) => status !== "ringing" && status !== "active").map(callItem),
    ...sessions.map(sessionItem),
    ...occurrences.filter(({ session_id }) => !session_id || !held.has(session_id)).map(occurrenceItem),
  ].toSorted((one, other) => (Date.parse(other.at) || 0) - (Date.parse(one.at) || 0));
}

export function passesFilter({ kind }: HistoryItem, filter: HistoryFilter): boolean {
  return filter === "all" || (kind === "conference") === (filter === "conferences");
}

function callItem(call: CallHistoryEntry): HistoryItem {
  const { call_id, title, kind, status, started_at = "", answered_at, ended_at } = call;
  return {
    id: call_id,
    title: title || "Звонок",
    at: started_at,
    kind: kind === "video" ? "video" : "audio",
    subtitle: `${kind === "video" ? "Видеозвонок" : "Аудиозвонок"} · ${CALL_STATUSES[status] ?? status}`,
    duration: status === "ended" ? formatDurationSeconds(answered_at, ended_at) : "",
    target: { callId: call_id },
  };
}

function sessionItem(session: ConferenceSessionSummary): HistoryItem {
  const { id, title, conversation_title, first_joined_at, started_at = "", status, ended_at } = session;
  const wasMissed = Boolean(session.occurrence_id) && !first_joined_at;
  return {
    id,
    title: title || conversation_title || "Конференция",
    at: first_joined_at || started_at,
    kind: "conference",
    subtitle: wasMissed ? "Не состоялась" : `Завершена · участвовали: ${session.participant_count ?? 0}`,
    duration: status === "finished" ? formatDurationSeconds(sessionStart(session), ended_at) : "",
    target: { sessionId: id },
  };
}

function occurrenceItem(occurrence: ConferenceOccurrence): HistoryItem {
  const { id, title, planned_start_at, status, first_joined_at, ended_at, session_id } = occurrence;
  return {
    id,
    title: title || "Конференция",
    at: planned_start_at,
    kind: "conference",
    subtitle: occurrenceStatusLabel(status),
    duration: status === "completed" ? formatDurationSeconds(first_joined_at, ended_at) : "",
    target: session_id ? { sessionId: session_id } : { occurrenceId: id },
  };
}
