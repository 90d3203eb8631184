import type { ConversationSummary } from "../../records/conversation.ts";
import { isConfirmedMessage } from "../../records/message.ts";
import type { AppRuntime, Effect } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { openConversation } from "../history/openConversation.ts";
import { isReaderAtEnd } from "../history/threadViewport.ts";
import { findConversation } from "../list/conversationList.ts";

type UnreadCount = Pick<ConversationSummary, "unread_count" | "oldest_unread_message_id">;

const GLANCE_MS = 400;

/** What a chat's entry leaves out of its count until its reader has had a look. */
const withheldCount = defineSlice("withheldCount", "account", () => ({
  withheld: null as { conversationId: string; count: UnreadCount } | null,
}));

/**
 * Makes a change that may count messages as unread. Those that arrive under the reader's eyes stay out of the count:
 * they would be gone from it a moment later, and the title, the badge and the row would change twice for nothing.
 */
export function readAlong(app: AppRuntime, change: () => void): void {
  const conversationId = app.slice(openConversation).get().activeConversationId;
  const wasRead = !findConversation(app, conversationId)?.unread_count;
  // The change has to know the true count.
  giveBackCount(app);
  change();
  const { unread_count, oldest_unread_message_id, manually_unread } = findConversation(app, conversationId) ?? {};
  if (!wasRead || !unread_count || manually_unread || !isReaderAtEnd(app)) return;
  app.slice(withheldCount).set({ withheld: { conversationId, count: { unread_count, oldest_unread_message_id } } });
  setCount(app, conversationId, { unread_count: 0, oldest_unread_message_id: undefined });
}

/** Whoever scrolls up or goes elsewhere before they can have looked at the messages has not seen them. */
export const readAlongEffect: Effect = {
  id: "conversations.readAlong",
  inputs: (app) => [app.slice(withheldCount).get().withheld, app.slice(openConversation).get().activeConversationId],
  run(app) {
    const { withheld } = app.slice(withheldCount).get();
    const { activeConversationId } = app.slice(openConversation).get();
    if (!withheld) return;
    if (activeConversationId !== withheld.conversationId) return giveBackCount(app);
    const looking = setTimeout(() => {
      if (!isReaderAtEnd(app)) return giveBackCount(app);
      app.slice(withheldCount).set({ withheld: null });
      const newestId = app.slice(openConversation).get().openWindow.messages.findLast(isConfirmedMessage)?.id;
      void app.do.reading.markConversationRead(activeConversationId, newestId);
    }, GLANCE_MS);
    return () => clearTimeout(looking);
  },
};

function giveBackCount(app: AppRuntime): void {
  const { withheld } = app.slice(withheldCount).get();
  if (!withheld) return;
  app.slice(withheldCount).set({ withheld: null });
  setCount(app, withheld.conversationId, withheld.count);
}

function setCount(app: AppRuntime, conversationId: string, count: UnreadCount): void {
  // A copy that comes late has a count of its own.
  const replay = (entry: ConversationSummary) => entry;
  app.do.conversations.updateConversationAndLinks(conversationId, (entry) => ({ ...entry, ...count }), replay);
}
