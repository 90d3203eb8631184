/*
 * Keeps the queue of messages to be sent later, once or repeatedly, and posts them when they fall
 * due. Routes check a request, change the schedules stored on the conversation and announce the
 * change to those who can see it. One timer drives deliverDue, which posts what is due and then
 * sets itself for the earliest time left. With an empty queue no timer runs, so saving a schedule
 * has to call deliverDue to start it again.
 */
import { randomUUID } from "node:crypto";
import type { ScheduledMessage, ScheduleFrequency } from "../../../../client/records/scheduledMessage.ts";
import { displayName, userById } from "../../accounts/users.ts";
import { audience, tellConversation } from "../../chats/announcements.ts";
import { callerSeat, canSend, findSeat, requireRight, type Seat } from "../../chats/membership.ts";
import { postMessage } from "../../chats/posting.ts";
import { checkedText } from "../../chats/sentContent.ts";
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { Messenger } from "../../messenger.ts";
import type { Conversation, Organisation } from "../../organisation.ts";
import { nextRepeat, zoneOffset } from "./nextRepeat.ts";
import type { Repetition, StoredSchedule } from "./storedSchedule.ts";
import { visibleSchedules } from "./visibleSchedules.ts";

const PATH = "/v1/conversations/:id/scheduled-messages";
const FREQUENCIES: ScheduleFrequency[] = ["once", "hourly", "daily", "weekly", "monthly"];
/** A form tells whole minutes, so the minute that is running still counts. */
const GRACE_MS = 60_000;
/** Timers stand still while the machine sleeps, and overflow after 24 days. */
const LONGEST_WAIT_MS = 30_000;

export function scheduledMessages(messenger: Messenger): void {
  const { organisation, closing } = messenger;
  // Runs only after the setup below has finished, and catches up on what fell due before the
  // start.
  let timer = setTimeout(deliverDue).unref();

  /** Of the repeats that fell due while the server was down, one is sent. */
  function deliverDue(): void {
    clearTimeout(timer);
    if (closing.aborted) return;
    const now = Date.now();
    let next = Infinity;
    for (const conversation of organisation.conversations.values()) {
      // Delivery may remove a schedule, but remove puts a new array in place, so this loop over
      // the old one skips nothing. The loop below reads the list afresh and sees only what is
      // left.
      for (const schedule of conversation.schedules ?? [])
        if (schedule.nextSendAt <= now) deliver(conversation, schedule);
      for (const { nextSendAt } of conversation.schedules ?? []) next = Math.min(next, nextSendAt);
    }
    // A message due in two minutes is looked at about every 30 seconds until then, and each look
    // reads the clock anew.
    if (next < Infinity) timer = setTimeout(deliverDue, Math.min(next - now, LONGEST_WAIT_MS)).unref();
  }

  /** A schedule ends when its author may no longer write there. */
  function deliver(conversation: Conversation, schedule: StoredSchedule): void {
    const seat = findSeat(organisation, conversation.id, schedule.creatorId);
    if (!seat || !canSend(seat) || seat.member.user.suspended) return remove(conversation, schedule, "cancelled");
    // Copied, so that the posted message and the later repeats do not share their mentions.
    postMessage(messenger, seat, { body: schedule.body, mentions: structuredClone(schedule.mentions) });
    // Counts from now and not from the time that was due: an hourly message due at 10:00 and sent
    // at 15:30 comes next at 16:00, without the five repeats between.
    const nextSendAt = nextRepeat(schedule, Date.now());
    // A single send that went out leaves the queue as "updated"; "cancelled" is for those that
    // were not sent.
    if (nextSendAt === undefined) return remove(conversation, schedule, "updated");
    schedule.nextSendAt = nextSendAt;
    announce(watchersOf(conversation, schedule), schedule, "updated");
  }

  function remove(conversation: Conversation, schedule: StoredSchedule, change: "updated" | "cancelled"): void {
    // Has to be read before the schedule leaves the list, because watchersOf looks for it among
    // what each seat can see.
    const watchers = watchersOf(conversation, schedule);
    conversation.schedules = conversation.schedules?.filter((other) => other !== schedule);
    announce(watchers, schedule, change);
  }

  function watchersOf(conversation: Conversation, schedule: StoredSchedule): Seat[] {
    return audience(messenger, conversation).filter((seat) => visibleSchedules(seat).includes(schedule));
  }

  function announce(seats: Seat[], { id }: StoredSchedule, change: "created" | "updated" | "cancelled"): void {
    messenger.changed();
    for (const seat of seats) {
      // Carries the id alone, without the text; the queue itself is read through the GET route.
      const event = { type: `scheduled_message.${change}`, conversation_id: seat.conversation.id, payload: { id } };
      messenger.realtime.publish(seat.member.user.id, event);
      tellConversation(messenger, seat);
    }
  }

  // Delivery follows at once, as the new time may be earlier than the one the timer waits for, or
  // already due within the grace. The record is made last, so a repeating message that has just
  // gone out shows its next time.
  function saved({ conversation }: Seat, schedule: StoredSchedule, change: "created" | "updated"): ScheduledMessage {
    announce(watchersOf(conversation, schedule), schedule, change);
    deliverDue();
    return scheduleRecord(organisation, schedule);
  }

  messenger.route(`GET ${PATH}`, (request) => ({
    messages: visibleSchedules(callerSeat(organisation, request))
      .toSorted((a, b) => a.nextSendAt - b.nextSendAt)
      .map((schedule) => scheduleRecord(organisation, schedule)),
  }));

  messenger.route(`POST ${PATH}`, (request) => {
    const seat = callerSeat(organisation, request);
    const schedule = { id: randomUUID(), creatorId: request.user.id, ...askedSchedule(seat, request.body) };
    (seat.conversation.schedules ??= []).push(schedule);
    return saved(seat, schedule, "created");
  });

  messenger.route(`PATCH ${PATH}/:schedule`, (request) => {
    const seat = callerSeat(organisation, request);
    const schedule = scheduleById(seat, request.param("schedule"));
    // It goes out in the name of the one who wrote it last.
    Object.assign(schedule, askedSchedule(seat, request.body), { creatorId: request.user.id });
    return saved(seat, schedule, "updated");
  });

  messenger.route(`DELETE ${PATH}/:schedule`, (request) => {
    const seat = callerSeat(organisation, request);
    remove(seat.conversation, scheduleById(seat, request.param("schedule")), "cancelled");
  });
}

/**
 * Searches only what the seat can see, so somebody else's hidden schedule gets the same 404 as one
 * that was sent or cancelled.
 */
function scheduleById(seat: Seat, id: string): StoredSchedule {
  const schedule = visibleSchedules(seat).find((one) => one.id === id);
  if (!schedule) throw new Refusal(404, "scheduled_message_not_found", "Это сообщение уже отправлено или отменено.");
  return schedule;
}

/**
 * Checks everything before it returns, so a refused PATCH leaves the stored schedule untouched. An
 * accepted one starts the repetition anew from the time asked for.
 */
function askedSchedule(seat: Seat, request: RequestBody) {
  requireRight(canSend(seat) && seat.conversation.type !== "saved");
  const repetition = askedRepetition(request);
  return { ...checkedText(seat, request), ...repetition, nextSendAt: repetition.firstSendAt };
}

function askedRepetition(request: RequestBody): Repetition {
  const refusal = (text: string) => new Refusal(400, "invalid_schedule", text);
  const frequency = FREQUENCIES.find((known) => known === request.text("frequency"));
  if (!frequency) throw refusal("Выберите, как часто повторять сообщение.");
  const firstSendAt = Date.parse(request.text("send_at"));
  // Written as a negation so that an unreadable date, which parses to NaN, is refused too. At
  // 10:15:40 a message for 10:15 still passes, and one for 10:14 does not.
  if (!(firstSendAt > Date.now() - GRACE_MS)) throw refusal("Это время уже прошло. Выберите время в будущем.");
  const timeZone = request.text("timezone") || "UTC";
  try {
    // Called only for its RangeError: an unknown zone is refused here, before nextRepeat would
    // fail on it during delivery.
    zoneOffset(firstSendAt, timeZone);
  } catch {
    throw refusal("Сервер не знает такого часового пояса.");
  }
  return { frequency, firstSendAt, timeZone };
}

/**
 * Looks the author up on each reading, so the name is the present one and not that of the day of
 * writing.
 */
function scheduleRecord(organisation: Organisation, schedule: StoredSchedule): ScheduledMessage {
  const creator = userById(organisation, schedule.creatorId);
  return {
    id: schedule.id,
    creator: { display_name: displayName(creator), first_name: creator.firstName },
    body: schedule.body,
    mentions: schedule.mentions.map(({ userId, ...place }) => ({ user_id: userId, ...place })),
    frequency: schedule.frequency,
    next_send_at: new Date(schedule.nextSendAt).toISOString(),
  };
}
