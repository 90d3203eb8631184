import { serverNow } from "../../../shared/serverClock.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { Message } from "../../records/message.ts";
import type { RealtimeEvent } from "../../records/realtimeEvent.ts";

const FRESH_FOR_MS = 300_000;
const REPLAYED_FRESH_FOR_MS = 60_000;

/** What comes minutes late is no news. What a reconnect replays ages faster: by then it may have been read elsewhere. */
export function isFreshEvent({ replayed, occurred_at }: RealtimeEvent): boolean {
  return !(serverNow() - Date.parse(occurred_at ?? "") > (replayed ? REPLAYED_FRESH_FOR_MS : FRESH_FOR_MS));
}

export function mentionsUser(message: Message, userId: string): boolean {
  return userId !== "" && (message.mentions ?? []).some((mention) => mention.user_id?.trim() === userId);
}

export function notificationTitle(chat: ConversationSummary | undefined): string {
  const isMeetingPlace = chat?.type === "group" || chat?.type === "channel";
  return (isMeetingPlace ? chat.title?.trim() : chat?.peer_display_name?.trim() || chat?.peer_phone_hint) || "Велмо";
}

export function notificationBody(chat: ConversationSummary | undefined, message: Message, text: string): string {
  const sender = message.sender_label?.trim();
  return sender && chat?.type !== "dm" ? `${sender}: ${text}` : text;
}
