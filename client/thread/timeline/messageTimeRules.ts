import { formatClockTime } from "../../core/dates/shortDateRules.ts";
import type { Message } from "../../records/message.ts";

const SENDER_GROUP_GAP_MS = 300_000;

// Not a date formatter: the first one that a page makes loads the locale's data, which holds up the start.
const MONTHS = "января февраля марта апреля мая июня июля августа сентября октября ноября декабря".split(" ");

/** Every new message has the whole timeline looked through again, and reading a time is the dearest part of that. */
const moments = new WeakMap<Message, { time: number; day: string }>();

export function isSameSenderGroup(previous: Message | undefined, message: Message | undefined): boolean {
  if (!previous || previous.sender_id !== message?.sender_id) return false;
  return Math.abs(momentOf(message).time - momentOf(previous).time) < SENDER_GROUP_GAP_MS;
}

/** Equal for messages of one local day. The month counts from zero. */
export function dayKey(message: Message): string {
  return momentOf(message).day;
}

/** With the year when it is another one: a search, a link or a pin leads there at once. */
export function formatDayLabel(time: string): string {
  const date = new Date(time);
  if (Number.isNaN(date.getTime())) return "";
  const day = `${date.getDate()} ${MONTHS[date.getMonth()]}`;
  return date.getFullYear() === new Date().getFullYear() ? day : `${day} ${date.getFullYear()}`;
}

export function formatMessageTime(time: string): string {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? "" : formatClockTime(date);
}

function momentOf(message: Message) {
  const known = moments.get(message);
  if (known) return known;
  const date = new Date(message.created_at);
  const moment = { time: date.getTime(), day: `${date.getFullYear()}-${date.getMonth()}-${date.getDate()}` };
  moments.set(message, moment);
  return moment;
}
