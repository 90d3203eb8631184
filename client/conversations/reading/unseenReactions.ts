import type { ConversationSummary } from "../../records/conversation.ts";
import type { ReactionNotification } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { type ByConversation, withValue } from "../byConversation.ts";
import { keepIfSame } from "../../records/sameRecord.ts";

type Notices = readonly ReactionNotification[];

export const reactionNotices = defineSlice("reactionNotices", "account", () => ({
  unseenReactions: {} as ByConversation<Notices>,
  /** Reported as seen; the thread has yet to play their animation. */
  reactionAnimations: {} as ByConversation<Notices>,
}));

export function changeReactionNotices(
  app: AppRuntime,
  field: "unseenReactions" | "reactionAnimations",
  conversationId: string,
  change: (held: Notices) => Notices,
) {
  app.slice(reactionNotices).set(({ [field]: byConversation }) => {
    const held = byConversation[conversationId];
    return { [field]: withValue(byConversation, conversationId, keepIfSame(held, change(held ?? []))) };
  });
}

/** One notice for each id; an added one replaces the held one. */
export function withNotices(held: Notices, added: Notices): Notices {
  return [...new Map([...held, ...added].map((notice) => [notice.id, notice])).values()];
}

export function noteUnseenReaction(
  app: AppRuntime,
  entry: Pick<ConversationSummary, "id" | "open_conversation_id" | "latest_unseen_reaction">,
) {
  const latest = entry.latest_unseen_reaction;
  if (!latest?.id) return;
  changeReactionNotices(app, "unseenReactions", entry.open_conversation_id || entry.id, (held) =>
    withNotices(held, [latest]),
  );
}

/** A page of history knows all that is unseen about its messages. */
export function replaceUnseenReactions(
  app: AppRuntime,
  conversationId: string,
  messageIds: string[],
  notices: Notices,
) {
  changeReactionNotices(app, "unseenReactions", conversationId, (held) =>
    withNotices(
      held.filter((notice) => !messageIds.includes(notice.message_id)),
      notices,
    ),
  );
}
