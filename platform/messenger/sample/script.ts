/*
 * Turns a written dialogue into a stored conversation. playScript adds the conversation, stores
 * the lines one by one, and then goes through the members to set how far each has read, who is
 * muted and who is an admin. Times come from the one `now` passed in, which timeOf combines with
 * the When of a line. The order of the lines matters, because quotes and unread counts are
 * positions counted back from the end of conversation.messages.
 */
import { randomUUID } from "node:crypto";
import { userById } from "../accounts/users.ts";
import { addConversation, seatIn } from "../chats/membership.ts";
import { mentionsIn, storeMessage } from "../chats/posting.ts";
import { markMentionsRead } from "../chats/unread.ts";
import type { Conversation, Organisation, StoredMessage } from "../organisation.ts";
import { PEOPLE, type PersonKey } from "./facts.ts";

/** Minutes before now, or days before today with a time of that day. */
export type When = number | [daysAgo: number, time: `${number}:${number}`];

interface Extras {
  /** How many lines back the quoted one stands. */
  replyTo?: number;
  reactions?: Record<string, PersonKey[]>;
  edited?: boolean;
  pinned?: boolean;
  parts?: StoredMessage["parts"];
}

type Line = [when: When, who: PersonKey, body: string, extras?: Extras];

/** A conversation written out like a play. "@Имя" in a line mentions that member. */
export interface Script {
  id?: string;
  type: Conversation["type"];
  title?: string;
  /** The first owns a group or a channel. */
  members: PersonKey[];
  admins?: PersonKey[];
  spaceId?: string;
  /** How many of the last lines someone has not read. */
  unread?: Partial<Record<PersonKey, number>>;
  mutedBy?: PersonKey[];
  lines: Line[];
}

const MINUTE = 60_000;
/**
 * Sixty days. A line set further back than this would be older than its own conversation.
 */
const CHAT_AGE = 60 * 24 * 60 * MINUTE;

export function playScript(organisation: Organisation, script: Script, now: number): void {
  const userOf = (key: PersonKey) => userById(organisation, PEOPLE[key].id);
  const users = script.members.map(userOf);
  const conversation = addConversation(organisation, { ...script, createdAt: now - CHAT_AGE }, users);
  const seatOf = (key: PersonKey) => seatIn(organisation, conversation.id, PEOPLE[key].id);

  for (const [when, who, body, { replyTo, reactions = {}, edited, pinned, parts } = {}] of script.lines) {
    const createdAt = timeOf(when, now);
    // `replyTo` is resolved before this line is stored, so 1 means the line just above it. A count
    // that reaches past the first line quotes nothing.
    const message: StoredMessage = storeMessage(organisation, seatOf(who), {
      body,
      parts,
      createdAt,
      editedAt: edited ? createdAt + MINUTE : undefined,
      mentions: mentionsIn(body, users),
      replyToId: replyTo ? conversation.messages.at(-replyTo)?.id : undefined,
    });
    message.reactions = Object.entries(reactions).flatMap(([emoji, keys]) =>
      keys.map((key) => ({ id: randomUUID(), messageId: message.id, emoji, user: userOf(key) })),
    );
    if (pinned) conversation.pinnedMessages.unshift(message);
  }

  for (const key of script.members) {
    const seat = seatOf(key);
    // With ten messages and an unread count of 3, the first seven are read and readAt becomes the
    // time of the seventh.
    const read = conversation.messages.slice(0, conversation.messages.length - (script.unread?.[key] ?? 0));
    // The larger time wins, so a mark that is already later does not move back.
    seat.member.readAt = Math.max(seat.member.readAt, read.at(-1)?.createdAt ?? 0);
    seat.member.muted = script.mutedBy?.includes(key) ?? false;
    if (script.admins?.includes(key)) seat.member.role = "admin";
    markMentionsRead(seat, read, seat.member.readAt);
  }
}

/**
 * [1, "09:30"] is half past nine yesterday in the time zone of this process. setDate carries a day
 * below 1 into the month before, and setHours returns the milliseconds.
 */
export function timeOf(when: When, now: number): number {
  if (typeof when === "number") return now - when * MINUTE;
  const [hours = 0, minutes = 0] = when[1].split(":").map(Number);
  const day = new Date(now);
  day.setDate(day.getDate() - when[0]);
  return day.setHours(hours, minutes, 0, 0);
}
