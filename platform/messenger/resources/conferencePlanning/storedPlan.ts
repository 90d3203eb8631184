import { randomUUID } from "node:crypto";
import type { Messenger } from "../../messenger.ts";
import type { ConferenceSession, StoredConference } from "../conferences/storedConference.ts";
import { afterFirst, instantOf, type Series } from "./seriesTimes.ts";

interface NextMeeting extends StoredMeeting {
  series: Series;
}

/** What a conference has beside itself when it was planned. */
export interface StoredPlan {
  /** Rises with every change, so that nobody overwrites what they have not seen. */
  revision: number;
  timeZone: string;
  /** Began with its creation. */
  startedAtOnce: boolean;
  /** Begins by itself and calls everybody. */
  autoStart: boolean;
  /** Planned in a chat, whose members all belong to it. */
  inChat: boolean;
  /** The next meeting and those after it. */
  next?: NextMeeting;
  current?: StoredMeeting & { sessionId: string };
  /** Oldest first. */
  past: PastMeeting[];
  invitations: StoredInvitation[];
  /** Of the request that made it, so that a repeated one makes no second plan. */
  key: string;
  /** The latest change as it was asked for. When its answer was lost, it comes once more. */
  latestChange?: string;
}

export interface StoredMeeting {
  id: string;
  startsAt: number;
}

export interface PastMeeting extends StoredMeeting {
  /** As they were then. */
  title: string;
  minutes: number;
  status: "completed" | "not_held" | "not_started" | "cancelled";
  endedAt: number;
  sessionId?: string;
}

export interface StoredInvitation {
  id: string;
  userId?: string;
  email?: string;
  status: "active" | "revoked" | "removed";
  delivery?: "queued" | "failed" | "sent";
}

/** A meeting that nobody has begun by then was missed. */
export const START_HOUR_MS = 3_600_000;
/** Whoever starts a little early holds the planned meeting. */
const EARLY_MS = START_HOUR_MS / 4;

/** By conference id. */
export function storedPlans(messenger: Messenger, initial = () => new Map<string, StoredPlan>()) {
  return messenger.keep("conferencePlans", initial);
}

export function nextMeeting(series: Series): NextMeeting {
  return { id: randomUUID(), startsAt: instantOf(series.localStart, series.timeZone, series.fold), series };
}

/** Moves the plan on past the meetings that were held or missed. */
export function followMeetings(messenger: Messenger, conference: StoredConference): StoredPlan | undefined {
  const plan = storedPlans(messenger).get(conference.id);
  if (!plan) return undefined;
  for (;;) {
    const { current, next } = plan;
    const started = next && sessionOf(conference, plan, next);
    const session = conference.sessions.find(({ id }) => id === current?.sessionId);
    if (current && session?.endedAt !== undefined) {
      const wasHeld = session.people.values().some(({ firstJoinedAt }) => firstJoinedAt !== undefined);
      plan.current = undefined;
      closeMeeting(conference, plan, current, wasHeld ? "completed" : "not_held", session.endedAt);
    } else if (next && !current && started) {
      plan.current = { id: next.id, startsAt: Math.min(next.startsAt, started.startedAt), sessionId: started.id };
      skipNext(plan);
    } else if (next && Date.now() >= next.startsAt + START_HOUR_MS) {
      closeMeeting(conference, plan, next, "not_started", next.startsAt + START_HOUR_MS);
      skipNext(plan);
    } else {
      break;
    }
    messenger.changed();
  }
  conference.plannedStartAt = (plan.current ?? plan.next)?.startsAt ?? conference.plannedStartAt;
  return plan;
}

export function skipNext(plan: StoredPlan): void {
  const rest = plan.next && afterFirst(plan.next.series);
  plan.next = rest && nextMeeting(rest);
}

export function closeMeeting(
  { title, plannedMinutes }: StoredConference,
  plan: StoredPlan,
  { id, startsAt, ...meeting }: StoredMeeting & { sessionId?: string },
  status: PastMeeting["status"],
  endedAt: number,
): void {
  plan.past.push({ id, startsAt, sessionId: meeting.sessionId, title, minutes: plannedMinutes, status, endedAt });
}

/** The session that holds this meeting, if somebody has begun it in time. */
function sessionOf(
  { sessions }: StoredConference,
  { past }: StoredPlan,
  next: StoredMeeting,
): ConferenceSession | undefined {
  const [earliest, latest] = [next.startsAt - EARLY_MS, next.startsAt + START_HOUR_MS];
  return sessions.find(
    ({ id, startedAt }) =>
      startedAt >= earliest && startedAt < latest && !past.some(({ sessionId }) => sessionId === id),
  );
}
