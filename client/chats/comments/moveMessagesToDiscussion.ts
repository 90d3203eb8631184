import { openConversation } from "../../conversations/history/openConversation.ts";
import { apiMoveMessagesToDiscussion } from "../../core/endpoints/discussions.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";

interface Move {
  conversationId: string;
  messageIds: readonly string[];
  postId: string;
  requestId: string;
}

/** Fails only when the server has not moved them; the reloads that follow report for themselves. */
export async function moveMessagesToDiscussion(app: AppRuntime, move: Move): Promise<void> {
  const { conversationId, messageIds, postId, requestId } = move;
  const login = currentLogin(app);
  if (!login) return;
  await apiMoveMessagesToDiscussion(login.accessToken, conversationId, messageIds, postId, requestId);
  if (!login.isCurrent()) return;
  for (const id of messageIds) app.do.messages.removeMessageLocally(id, conversationId);
  void app.do.listLoading.refreshConversationListAnew({ fresh: true });
  if (app.slice(openConversation).get().activeConversationId === conversationId) {
    void app.do.history.refreshConversationMessages({ fresh: true });
  }
}
