import type { ConversationSummary } from "../../records/conversation.ts";
import type { Message } from "../../records/message.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { clearUnreadAnchor, unreadAnchors } from "../localChatState.ts";
import { currentUserId } from "../login.ts";
import { timeAfter } from "../ordering.ts";
import { readAcknowledgements } from "../reading/readAcknowledgements.ts";
import { noteUnseenReaction } from "../reading/unseenReactions.ts";
import { conversationList } from "./conversationList.ts";
import { withChangedMessage, withIncomingMessage, withOwnMessage } from "./lastMessage.ts";
import { entriesShowing, withEntries, withEntry } from "./listIndex.ts";
import { activityTime, isListableConversation } from "./listOrder.ts";
import { mergeConversationSummary, toTargetUserLinkEntry } from "./summaryMerge.ts";

type Entry = ConversationSummary;

/** The only way into the chat list. */
export interface ListHandlers {
  /** Replaces the whole list; entries that say the same keep their objects. */
  setConversations(entries: readonly Entry[]): void;
  /** Merges the server's copy of a chat into its entry, or lists the chat. */
  upsertConversation(snapshot: Entry): void;
  /** Changes a listed chat and the link entries that open it. */
  updateConversationAndLinks(conversationId: string, update: (entry: Entry) => Entry): void;
  /** Takes out the chat and the link entries that open it. */
  removeFromList(conversationId: string): void;
  applyIncomingMessageToList(message: Message): void;
  updateOwnLastMessage(message: Message, options?: { moveToTop?: boolean }): void;
  refreshLastMessagePreview(message: Message): void;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    conversations: ListHandlers;
  }
}

/** For each running load of the list, the entries that have changed since it began: its answer may not know of that. */
export const changesDuringLoads = defineResource("changesDuringLoads", "account", () => new Set<Set<string>>());

export function createListHandlers(app: AppRuntime): ListHandlers {
  const list = app.slice(conversationList);

  /** A chat marked unread shows as unread before the server has confirmed the mark. */
  function withUnreadAnchor(entry: Entry): Entry {
    return !entry.unread_count && unreadAnchors(app)[entry.id] ? { ...entry, unread_count: 1 } : entry;
  }

  function put(id: string, entry: Entry | undefined) {
    for (const changedIds of app.resource(changesDuringLoads)) changedIds.add(id);
    list.set((held) => withEntry(held, id, entry && withUnreadAnchor(entry)));
  }

  function updateConversationAndLinks(conversationId: string, update: (entry: Entry) => Entry) {
    let chat: Entry | undefined;
    for (const entry of entriesShowing(list.get(), conversationId)) {
      if (entry.id === conversationId) put(entry.id, (chat = update(entry)));
      else put(entry.id, chat ? mirror(entry, chat) : update(entry));
    }
  }

  return {
    setConversations(entries) {
      list.set((held) => withEntries(held, entries.filter(isListableConversation).map(withUnreadAnchor)));
      for (const entry of entries) noteUnseenReaction(app, entry);
    },
    upsertConversation(snapshot) {
      // An acknowledgement still on its way must not take the mark off again.
      if (snapshot.manually_unread) app.resource(readAcknowledgements).invalidate(snapshot.id);
      if (!isListableConversation(snapshot)) return;
      const chat = mergeConversationSummary(list.get().byId.get(snapshot.id), snapshot);
      put(chat.id, chat);
      updateConversationAndLinks(chat.id, (entry) => entry);
      noteUnseenReaction(app, snapshot);
    },
    updateConversationAndLinks,
    removeFromList(conversationId) {
      for (const link of entriesShowing(list.get(), conversationId)) put(link.id, undefined);
      put(conversationId, undefined);
      clearUnreadAnchor(app, conversationId);
    },
    applyIncomingMessageToList(message) {
      updateConversationAndLinks(message.conversation_id, (entry) =>
        withIncomingMessage(entry, message, currentUserId(app)),
      );
    },
    updateOwnLastMessage(message, { moveToTop = false } = {}) {
      const [top] = list.get().conversations;
      updateConversationAndLinks(message.conversation_id, (entry) => {
        const next = withOwnMessage(entry, message, currentUserId(app));
        if (!moveToTop || !top || top.id === entry.id) return next;
        return { ...next, last_activity_at: timeAfter(activityTime(next), activityTime(top)) };
      });
    },
    refreshLastMessagePreview(message) {
      updateConversationAndLinks(message.conversation_id, (entry) =>
        withChangedMessage(entry, message, currentUserId(app)),
      );
    },
  };
}

function mirror(link: Entry, chat: Entry): Entry {
  return link.space_link_kind === "target_user" ? toTargetUserLinkEntry(link, chat) : link;
}
