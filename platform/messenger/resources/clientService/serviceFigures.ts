/*
 * Answers the analytics route with figures counted anew on every call. Two inputs feed them: a
 * flat list of requests, which gives what happened within a period, and the chats that are open
 * now, which give the present backlog. The same helpers are applied to the whole space, to one
 * queue and to one person, each time on a filtered list, so the parts are counted by the same
 * rules as the total.
 */
import type { DashboardPeriod, ServiceQueueAnalytics } from "../../../../client/records/clientService.ts";
import { displayName } from "../../accounts/users.ts";
import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";
import type { StoredSpace, User } from "../../organisation.ts";
import { BANK_SPACE_ID } from "../../sample/groupScripts.ts";
import {
  activeRequests,
  queueOf,
  serviceChatsOf,
  worstSlaState,
  type ServiceChat,
  type SlaState,
} from "../serviceRequests/storedService.ts";
import { callerSpace, requireSpaceManager } from "../spaces/spaceRules.ts";
import { playedHistory, type CountedRequest } from "./playedHistory.ts";
import { queuesOf } from "./storedQueue.ts";

/**
 * An empty responsibleId means that nobody is assigned, and zero waitingSeconds that the client is
 * not waiting.
 */
interface OpenChat {
  chat: ServiceChat;
  queueId: string;
  responsibleId: string;
  waitingSeconds: number;
  sla: SlaState;
}

/**
 * With the end left out, neighbouring days can share a midnight without counting a request twice.
 */
interface Span {
  from: number;
  /** Not included. */
  to: number;
}

const MOST_IN_NEED = 12;

/** How the queues of a space are doing, from what has really happened in them. */
export function serviceFigures(messenger: Messenger): void {
  const { organisation } = messenger;
  // The history is laid out around the moment this callback runs, not around the time of each
  // call.
  const past = messenger.keep("pastServiceRequests", () => ({ requests: playedHistory(Date.now()) }));

  messenger.route("GET /v1/client-service/spaces/:id/queues/analytics", (request): ServiceQueueAnalytics => {
    const space = callerSpace(organisation, request);
    requireSpaceManager(space, request.user.id);
    const now = Date.now();
    // The cast checks nothing; spanOf refuses a missing or unknown period.
    const span = spanOf(request.query.get("period") as DashboardPeriod, now);
    const chats = serviceChatsOf(organisation, space.id);
    // Chats of every status are included, since a closed chat still holds requests that were
    // resolved within the period. Only the backlog below is limited to open ones.
    const requests = [...(space.id === BANK_SPACE_ID ? past.requests : []), ...chats.flatMap(countedRequests)];
    const open = chats.filter(({ service }) => service.status === "open").map((chat) => openChat(space, chat, now));
    // Undefined when nobody waits, and the queue title in the answer is then undefined too.
    const oldest = longestWaiting(open);
    return {
      live: { ...backlog(open), oldest_waiting_queue_title: oldest && queueTitle(space, oldest) },
      period_metrics: { ...throughput(requests, span), new_requests: createdIn(requests, span).length },
      queues: queuesOf(space).map(({ id, title }) => ({
        queue_folder_id: id,
        queue_title: title,
        ...backlog(open.filter(({ queueId }) => queueId === id)),
        ...throughput(
          requests.filter(({ queueId }) => queueId === id),
          span,
        ),
      })),
      volume_trend: daysOf(span, now).map((day) => ({
        label: dayLabel(day.from),
        new: createdIn(requests, day).length,
        resolved: resolvedIn(requests, day).length,
      })),
      sla_health: {
        ok: countSla(open, "ok"),
        at_risk: countSla(open, "at_risk"),
        breached: countSla(open, "breached"),
        none: countSla(open, "none"),
      },
      attention: inNeed(open).map((entry) => ({
        conversation_id: entry.chat.id,
        conversation_title: nameOf(organisation.users.get(entry.chat.service.clientId)),
        queue_title: queueTitle(space, entry),
        waiting_seconds: entry.waitingSeconds,
        responsible_name: nameOf(organisation.users.get(entry.responsibleId)),
        reason: entry.sla === "breached" ? "SLA нарушен" : "Нет ответственного",
      })),
      agents: loads(open, requests, span).map(({ userId, ...load }) => ({
        responsible_user_id: userId,
        responsible_name: nameOf(organisation.users.get(userId)) || "Не назначено",
        ...load,
      })),
    };
  });
}

/**
 * Whoever resolved a request keeps it, even if the chat has since passed to somebody else.
 * Otherwise it goes to the person now responsible for the chat.
 */
function countedRequests({ service }: ServiceChat): CountedRequest[] {
  return service.requests.map(({ createdAt, answeredAt, resolvedAt, resolvedById }) => ({
    queueId: service.queueId,
    createdAt,
    answeredAt,
    resolvedAt,
    operatorId: resolvedById ?? service.responsibleId,
  }));
}

function openChat(space: StoredSpace, chat: ServiceChat, now: number): OpenChat {
  const { service } = chat;
  // A chat that waits for nothing is measured from now, which gives 0 seconds.
  const waitingSince = service.waitingSince ?? now;
  return {
    chat,
    queueId: service.queueId,
    responsibleId: service.responsibleId ?? "",
    waitingSeconds: Math.round((now - waitingSince) / 1000),
    sla: activeRequests(service).length > 0 ? worstSlaState(service, queueOf(space, service), now) : "none",
  };
}

/**
 * An empty list gives zeros throughout, so a queue without open chats needs no special case.
 */
function backlog(open: readonly OpenChat[]) {
  return {
    open_conversations: open.length,
    unassigned_conversations: open.filter(({ responsibleId }) => !responsibleId).length,
    oldest_waiting_seconds: longestWaiting(open)?.waitingSeconds ?? 0,
    sla_at_risk_conversations: countSla(open, "at_risk"),
    sla_breached_conversations: countSla(open, "breached"),
  };
}

function throughput(requests: readonly CountedRequest[], span: Span) {
  // Answers belong to the period in which they were given, even if the request came earlier. An
  // unanswered request counts as time 0, which lies before the span and so drops out.
  const answers = requests
    .filter(({ answeredAt = 0 }) => isWithin(answeredAt, span))
    .map(({ createdAt, answeredAt = 0 }) => (answeredAt - createdAt) / 1000)
    .toSorted((one, other) => one - other);
  // The median is the middle answer, or the upper of the two middle ones: for 60, 120, 300 and 900
  // seconds the index is 4 >> 1 = 2, which gives 300. With no answers it is 0.
  return {
    resolved_requests: resolvedIn(requests, span).length,
    median_first_response_seconds: Math.round(answers[answers.length >> 1] ?? 0),
  };
}

/** Everybody who has open chats or has resolved something, the busiest first. */
function loads(open: readonly OpenChat[], requests: readonly CountedRequest[], span: Span) {
  // Returning an empty array from flatMap drops the requests that have no operator.
  const operatorIds = resolvedIn(requests, span).flatMap(({ operatorId }) => operatorId ?? []);
  // The set joins both groups without repeating anyone. Unassigned chats put an empty id into it,
  // which becomes the row the route labels as not assigned.
  const userIds = new Set([...open.map(({ responsibleId }) => responsibleId), ...operatorIds]);
  return [...userIds]
    .map((userId) => {
      const { open_conversations, sla_at_risk_conversations, sla_breached_conversations } = backlog(
        open.filter(({ responsibleId }) => responsibleId === userId),
      );
      return {
        userId,
        open_assigned_conversations: open_conversations,
        sla_at_risk_conversations,
        sla_breached_conversations,
        ...throughput(
          requests.filter(({ operatorId }) => operatorId === userId),
          span,
        ),
      };
    })
    .toSorted(
      (one, other) =>
        other.open_assigned_conversations - one.open_assigned_conversations ||
        other.resolved_requests - one.resolved_requests,
    );
}

/**
 * Breached chats come first, then the unassigned ones, each group by longest wait. With 10
 * breached and 5 unassigned, the limit of 12 leaves room for two of the latter. A chat that is
 * only at risk and has somebody responsible is not listed.
 */
function inNeed(open: readonly OpenChat[]): OpenChat[] {
  const breached = open.filter(({ sla }) => sla === "breached");
  // Breached chats are left out here so that an unassigned one among them does not appear twice.
  const unassigned = open.filter(({ sla, responsibleId }) => sla !== "breached" && !responsibleId);
  return [byWaiting(breached), byWaiting(unassigned)].flat().slice(0, MOST_IN_NEED);
}

function byWaiting(open: readonly OpenChat[]): OpenChat[] {
  // toSorted makes a new array, so the caller's list keeps its order.
  return open.toSorted((one, other) => other.waitingSeconds - one.waitingSeconds);
}

function longestWaiting(open: readonly OpenChat[]): OpenChat | undefined {
  // The list starts with the longest wait, so this finds either the first chat or none. A wait
  // under half a second has been rounded to 0 and does not count.
  return byWaiting(open).find(({ waitingSeconds }) => waitingSeconds > 0);
}

function countSla(open: readonly OpenChat[], state: SlaState): number {
  return open.filter(({ sla }) => sla === state).length;
}

function queueTitle(space: StoredSpace, { queueId }: OpenChat): string {
  return space.folders.find(({ id }) => id === queueId)?.title ?? "";
}

function nameOf(user: User | undefined): string {
  return user ? displayName(user) : "";
}

function createdIn(requests: readonly CountedRequest[], span: Span): CountedRequest[] {
  return requests.filter(({ createdAt }) => isWithin(createdAt, span));
}

function resolvedIn(requests: readonly CountedRequest[], span: Span): CountedRequest[] {
  // An unresolved request is read as time 0 and so falls outside the span.
  return requests.filter(({ resolvedAt = 0 }) => isWithin(resolvedAt, span));
}

function isWithin(time: number, { from, to }: Span): boolean {
  return time >= from && time < to;
}

function spanOf(period: DashboardPeriod, now: number): Span {
  const date = new Date(now);
  // Date carries days below 1 into the month before: on 3 May, six days back is 27 April, so "7d"
  // covers seven calendar days with today. Passing -1 gives the coming midnight, where today ends.
  const dayStart = (daysBack: number) =>
    new Date(date.getFullYear(), date.getMonth(), date.getDate() - daysBack).getTime();
  // Months carry over in the same way, so one month back from January is December of the year
  // before.
  const monthStart = (monthsBack: number) => new Date(date.getFullYear(), date.getMonth() - monthsBack, 1).getTime();
  const to = dayStart(-1);
  const spans: Record<DashboardPeriod, Span> = {
    today: { from: dayStart(0), to },
    "7d": { from: dayStart(6), to },
    "30d": { from: dayStart(29), to },
    current_month: { from: monthStart(0), to },
    previous_month: { from: monthStart(1), to: monthStart(0) },
  };
  // The record has every period of the type, but the value came from the query string and may be
  // something else.
  const span = spans[period];
  if (!span) throw new Refusal(400, "invalid_period", "Такого периода нет.");
  return span;
}

function daysOf({ from, to }: Span, now: number): Span[] {
  const days: Span[] = [];
  // The body moves the day on, so the loop has no step of its own. It goes by the calendar and not
  // by 24 hours, so that a day on which the clocks change still ends at local midnight.
  for (const day = new Date(from); day.getTime() < Math.min(to, now);) {
    const start = day.getTime();
    day.setDate(day.getDate() + 1);
    days.push({ from: start, to: day.getTime() });
  }
  return days;
}

function dayLabel(time: number): string {
  // Swedish dates are written as the standard has them.
  return new Date(time).toLocaleDateString("sv-SE");
}
