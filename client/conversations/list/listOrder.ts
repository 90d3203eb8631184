import { CHANNELS_ENABLED } from "../../core/config/buildSettings.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { compareTimes } from "../ordering.ts";

/** Comments of channel posts are opened from their post and never listed; branches of groups are. */
export function isListableConversation(entry: ConversationSummary): boolean {
  if (!entry.id || entry.management_only) return false;
  return !entry.discussion || (CHANNELS_ENABLED && Boolean(entry.discussion.is_thread));
}

export function activityTime(entry: ConversationSummary): string {
  return entry.last_activity_at || entry.last_message_at || "";
}

/** Newest activity first. The order is total, so every device shows the same one. */
export function compareConversations(a: ConversationSummary, b: ConversationSummary): number {
  return compareTimes(activityTime(b), activityTime(a)) || b.id.localeCompare(a.id);
}

export function sortConversationList(list: readonly ConversationSummary[]): ConversationSummary[] {
  return list.filter(isListableConversation).sort(compareConversations);
}
