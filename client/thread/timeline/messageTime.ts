import type { Message } from "../../records/message.ts";

const SENDER_GROUP_GAP_MS = 300_000;

const dayFormat = new Intl.DateTimeFormat("ru-RU", { day: "numeric", month: "long" });

export function isSameSenderGroup(previous: Message | undefined, message: Message | undefined): boolean {
  if (!previous || previous.sender_id !== message?.sender_id) return false;
  return Math.abs(Date.parse(message.created_at) - Date.parse(previous.created_at)) < SENDER_GROUP_GAP_MS;
}

/** Equal for times of one local day. The month counts from zero. */
export function dayKey(time: string): string {
  const date = new Date(time);
  return `${date.getFullYear()}-${date.getMonth()}-${date.getDate()}`;
}

export function formatDayLabel(time: string): string {
  const moment = Date.parse(time);
  return Number.isNaN(moment) ? "" : dayFormat.format(moment);
}

/** Written by hand: every row asks for it, and a formatter costs many times more. */
export function formatMessageTime(time: string): string {
  const date = new Date(time);
  if (Number.isNaN(date.getTime())) return "";
  return [date.getHours(), date.getMinutes()].map((part) => String(part).padStart(2, "0")).join(":");
}
