import type { Messenger } from "../messenger.ts";
import type { Conversation, StoredMessage } from "../organisation.ts";
import { timeText } from "../timeText.ts";
import { conversationRecord } from "./conversationRecord.ts";
import { discussionBlock } from "./discussionFields.ts";
import type { Seat } from "./membership.ts";
import { messageRecord } from "./messageRecord.ts";
import { readStateRecord } from "./unread.ts";

const TYPING_MS = 6000;

/** The members for whom events are worth building. */
export function audience(messenger: Messenger, conversation: Conversation): Seat[] {
  return [...conversation.members.values()]
    .filter((member) => member.listed && messenger.realtime.hasListened(member.user.id))
    .map((member) => ({ conversation, member }));
}

/** What happens in a discussion is told under a prefix, with the post that it belongs to. */
export function tell(messenger: Messenger, seat: Seat, type: string, payload: unknown): void {
  const discussion = discussionBlock(seat.conversation);
  const event = { type: discussion ? `discussion.${type}` : type, conversation_id: seat.conversation.id, discussion };
  messenger.realtime.publish(seat.member.user.id, { ...event, payload });
}

/** Tells a member's devices how the conversation stands now, and returns that record. */
export function tellConversation(messenger: Messenger, seat: Seat, type = "conversation.updated") {
  const record = conversationRecord(messenger.organisation, seat);
  tell(messenger, seat, type, record);
  return record;
}

export function announceGroupDetails(messenger: Messenger, conversation: Conversation): void {
  for (const seat of audience(messenger, conversation)) {
    messenger.realtime.publish(seat.member.user.id, {
      type: "conversation.updated",
      conversation_id: conversation.id,
      payload: conversationRecord(messenger.organisation, seat),
      group_details_changed: true,
    });
  }
}

export function announceMessage(
  messenger: Messenger,
  conversation: Conversation,
  type: "message.created" | "message.updated",
  message: StoredMessage,
): void {
  for (const seat of audience(messenger, conversation)) {
    const { hiddenIds, clearedAt } = seat.member;
    if (hiddenIds.has(message.id) || message.createdAt <= clearedAt) continue;
    tell(messenger, seat, type, messageRecord(messenger.organisation, seat, message));
  }
}

/** The reader's devices learn the counters; everyone else only how far the reader has come. */
export function announceRead(messenger: Messenger, reader: Seat): void {
  const state = readStateRecord(reader);
  const { conversation_id, reader_user_id, read_at } = state;
  for (const seat of audience(messenger, reader.conversation)) {
    const payload = seat.member === reader.member ? state : { conversation_id, reader_user_id, read_at };
    tell(messenger, seat, "conversation.read_updated", payload);
  }
}

export function announceTyping(messenger: Messenger, { conversation, member }: Seat, active: boolean): void {
  const conversation_id = conversation.id;
  const payload = { conversation_id, user_id: member.user.id, active, expires_at: timeText(Date.now() + TYPING_MS) };
  for (const seat of audience(messenger, conversation)) {
    if (seat.member === member) continue;
    messenger.realtime.signal(seat.member.user.id, { type: "typing.updated", conversation_id, payload });
  }
}
