import { isOwnMessage, type Message } from "../../records/message.ts";
import { dayKey, formatDayLabel, isSameSenderGroup } from "./messageTimeRules.ts";

export type GroupPosition = "single" | "first" | "middle" | "last";

/** A message with its place in the timeline. The dividers above it belong to it, so that they move with it. */
export interface MessageTimelineRow {
  readonly key: string;
  readonly message: Message;
  readonly senderLabel: string;
  readonly isOwn: boolean;
  readonly showSender: boolean;
  readonly position: GroupPosition;
  readonly breakBefore: boolean;
  /** Empty unless the message is the first of its day. */
  readonly dayLabel: string;
  readonly startsUnread: boolean;
}

export interface TimelineOptions {
  readonly currentUserId: string;
  /** The message before which the unread divider stands, or "". */
  readonly dividerId: string;
  formatMessageSender(message: Message): string;
}

/** Survives the moment in which the server confirms a message, or an answer is finished, and gives it its id. */
export function rowKeyOf({ client_request_id, id }: Message): string {
  return client_request_id?.trim() || id;
}

export function buildMessageTimelineRows(messages: readonly Message[], options: TimelineOptions): MessageTimelineRow[] {
  let previousDay = "";
  let joinsPrevious = false;
  return messages.map((message, index) => {
    const joinsNext = isSameSenderGroup(message, messages[index + 1]);
    const day = dayKey(message);
    const isOwn = isOwnMessage(message, options.currentUserId);
    const row: MessageTimelineRow = {
      key: rowKeyOf(message),
      message,
      senderLabel: options.formatMessageSender(message),
      isOwn,
      showSender: !isOwn && !joinsPrevious,
      position: joinsPrevious ? (joinsNext ? "middle" : "last") : joinsNext ? "first" : "single",
      breakBefore: index > 0 && !joinsPrevious,
      dayLabel: day === previousDay ? "" : formatDayLabel(message.created_at),
      startsUnread: message.id === options.dividerId,
    };
    previousDay = day;
    joinsPrevious = joinsNext;
    return row;
  });
}
