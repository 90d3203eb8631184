import { mergeReadState } from "../../core/reading/readPosition.ts";
import type { ConversationSummary } from "../../records/conversation.ts";

type Summary = ConversationSummary;

export interface SummaryMergeOptions {
  preserveExistingUnreadState?: boolean;
  preserveExistingMessageActivity?: boolean;
  preserveExistingMuteState?: boolean;
}

const UNREAD_FIELDS = [
  "read_at",
  "unread_count",
  "oldest_unread_message_id",
  "manually_unread",
  "has_unread_mentions",
  "unread_mentions_count",
  "oldest_unread_mention_message_id",
] as const;

const LAST_MESSAGE_FIELDS = [
  "last_message_preview",
  "last_message_sender_label",
  "last_message_sender_avatar_url",
  "last_message_id",
  "last_message_at",
] as const;

const LINK_FIELDS = [
  "id",
  "space_id",
  "space_title",
  "space_avatar_url",
  "space_avatar_version",
  "hidden_from_space",
  "space_link_id",
  "space_link_added_by",
  "pin_state",
] as const;

/** Copies of a chat arrive in any order, so whatever has a position or a revision only moves forward. */
export function mergeConversationSummary(
  held: Summary | undefined,
  update: Summary,
  options: SummaryMergeOptions = {},
): Summary {
  if (!held) return update;
  const merged = { ...held, ...mergeReadState(held, update) };
  const keep = (...names: (keyof Summary)[]) => Object.assign(merged, fieldsOf(held, names));
  const isBehind = (block: "channel" | "comments") =>
    held[block] && update[block] && (update[block].revision ?? 0) < (held[block].revision ?? 0);

  if (held.channel?.converted_from_group && update.type === "group") {
    keep("channel", "capabilities", "calls_enabled", "comments").type = "channel";
  }
  if (held.discussion && update.discussion) {
    if ((held.discussion.title_revision ?? 0) > (update.discussion.title_revision ?? 0)) keep("title", "discussion");
  }
  if (isBehind("channel")) keep("channel", "capabilities");
  if (isBehind("comments")) keep("comments", "capabilities");
  merged.pinned_messages ??= held.pinned_messages;
  merged.last_activity_at ??= held.last_activity_at;

  if (options.preserveExistingUnreadState) keep(...UNREAD_FIELDS);
  if (options.preserveExistingMessageActivity) keep(...LAST_MESSAGE_FIELDS);
  if (options.preserveExistingMuteState) keep("muted");
  return merged;
}

/** A space's link to a direct chat shows that chat under the link's own id, space and pins. */
export function toTargetUserLinkEntry(link: Summary, chat: Summary): Summary {
  return {
    ...chat,
    ...fieldsOf(link, LINK_FIELDS),
    space_link_kind: "target_user",
    open_conversation_id: chat.id,
    open_target_user_id: link.open_target_user_id || chat.peer_user_id,
  };
}

function fieldsOf(summary: Summary, names: readonly (keyof Summary)[]): Partial<Summary> {
  return Object.fromEntries(names.map((name) => [name, summary[name]]));
}
