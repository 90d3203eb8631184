import type { AttendanceSnapshot } from "../../calls/state/conferences/attendanceRules.ts";
import type { CallEndpoint } from "../../records/call.ts";
import type { ConferenceParticipant } from "../../records/conference.ts";
import type {
  RosterInviteMode,
  RosterParticipant,
  RosterSnapshot,
  RosterStatus,
} from "../../records/conferenceSession.ts";

export interface RosterSections {
  connected: RosterParticipant[];
  ringing: RosterParticipant[];
  away: RosterParticipant[];
}

/** How a person who is not in the meeting can be called. */
export interface RingAction {
  label: string;
  /** It stops a call instead. */
  stops: boolean;
  isAllowed: boolean;
  /** When the person may be called again, or the ringing ends by itself. */
  waitsUntil?: number;
  /** Why it is not allowed. */
  note: string;
}

export type PersonPlace = "connected" | "away" | "uncertain";

const STATUS_LABELS: Record<RosterStatus, string> = {
  connected: "В звонке",
  ringing: "Вызывается…",
  absent: "Ещё не присоединился",
  declined: "Отклонил приглашение",
  unanswered: "Не ответил",
  departed: "Покинул звонок",
  cancelled: "Вызов отменён",
};
/** The countdown says the same. */
const LATER = "Повторный вызов будет доступен позже";
const UNCERTAIN = "Присутствие уточняется";

/** A later page knows better. */
export function mergeRosterPages(pages: readonly RosterSnapshot[]): RosterSnapshot {
  const people = pages.flatMap(({ participants = [] }) => participants);
  return {
    ...pages[0],
    next_offset: pages.at(-1)?.next_offset,
    participants: [...new Map(people.map((person) => [person.user_id, person])).values()],
  };
}

export function mayInvite(roster: RosterSnapshot | null, userId: string, mode: RosterInviteMode): boolean {
  const person = roster?.participants?.find(({ user_id }) => user_id === userId);
  if (mode === "ring") return person?.can_ring === true;
  return roster?.can_add === true && (!person || (person.can_add_and_ring ?? person.can_ring) === true);
}

/** Who is really there is known sooner than the server's list says it. */
export function rosterSections(
  { participants = [] }: RosterSnapshot,
  { userIds, freshness }: AttendanceSnapshot,
  endpoints: readonly CallEndpoint[],
): RosterSections {
  const present = new Set(userIds);
  const corrected = participants.map((person): RosterParticipant => {
    if (freshness === "unknown") return person;
    if (present.has(person.user_id)) return { ...person, status: "connected" };
    return person.status === "connected" ? { ...person, status: "departed" } : person;
  });
  const listed = new Set(participants.map(({ user_id }) => user_id));
  const unlisted = userIds.filter((id) => !listed.has(id)).map((id) => presentPerson(id, endpoints));
  const withStatus = (...wanted: RosterStatus[]) =>
    [...corrected, ...unlisted].filter(({ status }) => wanted.includes(status));
  return {
    connected: withStatus("connected"),
    ringing: withStatus("ringing"),
    away: withStatus("absent", "declined", "unanswered", "departed", "cancelled"),
  };
}

export function rosterStatusLabel({ status }: RosterParticipant, freshness: AttendanceSnapshot["freshness"]): string {
  return status === "connected" && freshness === "unknown" ? UNCERTAIN : STATUS_LABELS[status];
}

export function ringAction(person: RosterParticipant): RingAction {
  const isRinging = person.status === "ringing";
  const stops = isRinging && person.can_cancel === true;
  const end = Date.parse((isRinging && person.deadline) || person.retry_at || "");
  const reason = person.disabled_reason ?? "";
  return {
    label: stops ? "Прекратить вызов" : person.invitation_generation > 0 ? "Позвонить снова" : "Позвонить",
    stops,
    isAllowed: stops || person.can_ring === true,
    waitsUntil: person.can_ring || Number.isNaN(end) ? undefined : end,
    note: reason === LATER ? "" : reason,
  };
}

/** Everybody whom the record or the attendance names. */
export function everybodyOf(
  participants: readonly ConferenceParticipant[],
  { userIds }: AttendanceSnapshot,
  endpoints: readonly CallEndpoint[],
): ConferenceParticipant[] {
  const named = new Set(participants.map(({ user_id }) => user_id));
  return [...participants, ...userIds.filter((id) => !named.has(id)).map((id) => presentPerson(id, endpoints))];
}

export function attendanceLine(
  { approval_status, participant_type }: ConferenceParticipant,
  place: PersonPlace,
  isConfirmed: boolean,
): string {
  const kind = { external: " · внешний", space_member: " · пространство" }[participant_type ?? ""] ?? "";
  if (place === "uncertain" || (place === "connected" && !isConfirmed)) return UNCERTAIN + kind;
  if (place === "connected") return `в звонке${kind}`;
  const state = { pending: "ждёт подтверждения", rejected: "отклонён" }[approval_status ?? ""] ?? "не в звонке";
  return state + kind;
}

function presentPerson(userId: string, endpoints: readonly CallEndpoint[]): RosterParticipant {
  const { display_name, avatar_url } = endpoints.find(({ user_id }) => user_id === userId) ?? {};
  return { user_id: userId, display_name, avatar_url, status: "connected", invitation_generation: 0, revision: 0 };
}
