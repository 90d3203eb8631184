import { apiGetGroup } from "../../core/endpoints/groups.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { listJournal } from "../list/listJournal.ts";
import { listLoads } from "../list/listLoading.ts";

/** A chat's entry counts the mentions in its comments, and no event of the chat itself tells when they change. */
export async function refreshCommentMentionCounters(app: AppRuntime, conversationId: string): Promise<void> {
  const login = currentLogin(app);
  if (!login) return;
  const changesSince = app.resource(listJournal).watch();
  const { begun } = app.resource(listLoads);
  const details = await apiGetGroup(login.accessToken, conversationId).catch((error: unknown) =>
    console.warn("[discussions] mentions in comments were not read", String(error)),
  );
  const hasNewerCopy =
    app.resource(listLoads).applied > begun ||
    changesSince().some(({ id, replay }) => id === conversationId && !replay);
  if (details?.conversation.id !== conversationId || !login.isCurrent() || hasNewerCopy) return;
  const { unread_comment_mentions_count, comment_mention_target, has_unread_mentions } = details.conversation;
  app.do.conversations.updateConversationAndLinks(conversationId, (entry) => ({
    ...entry,
    unread_comment_mentions_count,
    comment_mention_target,
    has_unread_mentions,
  }));
}
