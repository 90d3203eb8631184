import { CHANNELS_ENABLED } from "../../core/config/buildSettings.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { compareTimes } from "../ordering.ts";

export function isListableConversation(entry: ConversationSummary): boolean {
  return Boolean(entry.id) && !entry.management_only && isChatListConversation(entry);
}

/** Comments of channel posts are opened from their post and never listed; branches of groups are. */
function isChatListConversation({ discussion }: ConversationSummary): boolean {
  return !discussion || (CHANNELS_ENABLED && Boolean(discussion.is_thread));
}

export function activityTime(entry: ConversationSummary): string {
  return entry.last_activity_at || entry.last_message_at || "";
}

/** Newest activity first. The order is total, so every device shows the same one. */
export function compareConversations(a: ConversationSummary, b: ConversationSummary): number {
  return compareTimes(activityTime(b), activityTime(a)) || b.id.localeCompare(a.id);
}

export function sortConversationList(entries: Iterable<ConversationSummary>): ConversationSummary[] {
  return [...entries].sort(compareConversations);
}
