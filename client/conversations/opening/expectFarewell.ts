import type { AppRuntime } from "../../runtime/runtime.ts";
import { conversationList } from "../list/conversationList.ts";

/**
 * For chats that the user leaves or deletes. Call it before the request, whose events may take them away sooner than its
 * answer comes; what it returns removes them with their discussions, and with what the user has written there.
 */
export function expectFarewell(app: AppRuntime, conversationIds: readonly string[]): () => void {
  const { conversations, unlisted } = app.slice(conversationList).get();
  const discussionIds = [...conversations, ...Object.values(unlisted)].flatMap((chat) =>
    chat && conversationIds.includes(chat.discussion?.parent_conversation_id ?? "") ? chat.id : [],
  );
  return () => {
    for (const id of [...discussionIds, ...conversationIds]) {
      app.do.opening.removeConversationLocally(id, { isGivenUp: true });
    }
  };
}
