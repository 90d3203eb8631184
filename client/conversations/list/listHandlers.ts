import { userFactsOf } from "../display/userFacts.ts";
import { authorName } from "../display/conversationTexts.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { isUnsentMessage, type Message } from "../../records/message.ts";
import { soundConversation } from "../../records/soundRecords.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { clearUnreadAnchor, unreadAnchorOf } from "../localChatState.ts";
import { currentUserId } from "../../session/login.ts";
import { timeAfter } from "../ordering.ts";
import { readAcknowledgements } from "../reading/readAcknowledgements.ts";
import { noteUnseenReaction } from "../reading/unseenReactions.ts";
import { failedSends } from "../sending/outbox.ts";
import { conversationList, muteStateByConversation } from "./conversationList.ts";
import { withChangedMessage, withIncomingMessage, withOwnMessage } from "./lastMessageRules.ts";
import { entriesShowing, withEntries, withEntry } from "./listIndexRules.ts";
import { listJournal, withChangesSince, type EntryUpdate } from "./listJournal.ts";
import { activityTime, isListableConversation } from "./listOrder.ts";
import { mergeConversationSummary, toTargetUserLinkEntry } from "./summaryMerge.ts";

type Entry = ConversationSummary;

/** The only way into the chat list. */
export interface ListHandlers {
  /** Replaces the whole list; entries that say the same keep their objects. */
  setConversations(entries: readonly Entry[]): void;
  /** Merges the server's copy of a chat into its entry, or lists the chat. */
  upsertConversation(snapshot: Entry): void;
  /** Call it before a request that answers with a chat; what it returns upserts that chat, undoing nothing newer. */
  expectConversation(): (answered: Entry) => void;
  /** Changes a listed chat and the link entries that open it. `replay` does the same to a copy that comes late. */
  updateConversationAndLinks(conversationId: string, update: EntryUpdate, replay?: EntryUpdate): void;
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

export function createListHandlers(app: AppRuntime): ListHandlers {
  const list = app.slice(conversationList);
  const named = (message: Message, chat: ConversationSummary) => ({
    ...message,
    sender_label: authorName(message, chat, userFactsOf(app)),
  });

  /** A chat marked unread shows so before the server confirms it, and one stays where its unsent message put it. */
  function withOwnState(entry: Entry): Entry {
    const marked = !entry.unread_count && unreadAnchorOf(app, entry.id) ? { ...entry, unread_count: 1 } : entry;
    const unsent = app.slice(failedSends).get().latest[entry.open_conversation_id || entry.id];
    const isLater = unsent && unsent.created_at > activityTime(entry);
    return isLater ? { ...marked, last_activity_at: unsent.created_at } : marked;
  }

  function noteEntry(entry: Entry) {
    if (typeof entry.muted === "boolean") app.resource(muteStateByConversation).set(entry.id, entry.muted);
    noteUnseenReaction(app, entry);
  }

  function put(id: string, entry: Entry | undefined, replay?: EntryUpdate) {
    app.resource(listJournal).record({ id, replay });
    const next = entry && withOwnState(entry);
    const isUnlisted = entry ? entry.discussion && !isListableConversation(entry) : list.get().unlisted[id];
    list.set((held) => (isUnlisted ? { unlisted: { ...held.unlisted, [id]: next } } : withEntry(held, id, next)));
  }

  function heldEntry(id: string): Entry | undefined {
    return list.get().byId.get(id) ?? list.get().unlisted[id];
  }

  function linksTo(conversationId: string): Entry[] {
    return entriesShowing(list.get(), conversationId).filter(({ id }) => id !== conversationId);
  }

  function updateConversationAndLinks(conversationId: string, update: EntryUpdate, replay = update) {
    const held = heldEntry(conversationId);
    const chat = held && update(held);
    // Also for a chat that is not listed yet: a running load may bring it.
    put(conversationId, chat, replay);
    for (const link of linksTo(conversationId)) put(link.id, chat ? mirror(link, chat) : update(link), replay);
  }

  function upsertConversation(answered: Entry) {
    const snapshot = soundConversation(answered);
    // An acknowledgement still on its way must not take the mark off again.
    if (snapshot.manually_unread) app.resource(readAcknowledgements).invalidate(snapshot.id);
    if (!isListableConversation(snapshot) && !snapshot.discussion) return;
    const chat = mergeConversationSummary(heldEntry(snapshot.id), snapshot);
    put(chat.id, chat);
    for (const link of linksTo(chat.id)) put(link.id, mirror(link, chat));
    noteEntry(snapshot);
  }

  return {
    setConversations(entries) {
      list.set((held) => withEntries(held, entries.filter(isListableConversation).map(withOwnState)));
      entries.forEach(noteEntry);
    },
    upsertConversation,
    expectConversation() {
      const changesSince = app.resource(listJournal).watch();
      return (answered) => {
        const changes = changesSince().filter(({ id }) => id === answered.id);
        const chat = withChangesSince(answered, heldEntry(answered.id), changes);
        if (chat) upsertConversation(chat);
      };
    },
    updateConversationAndLinks,
    removeFromList(conversationId) {
      for (const link of linksTo(conversationId)) put(link.id, undefined);
      put(conversationId, undefined);
      clearUnreadAnchor(app, conversationId);
    },
    applyIncomingMessageToList(message) {
      updateConversationAndLinks(message.conversation_id, (entry) =>
        withIncomingMessage(entry, named(message, entry), currentUserId(app)),
      );
    },
    updateOwnLastMessage(message, { moveToTop = false } = {}) {
      const [top] = list.get().conversations;
      const update: EntryUpdate = (entry) => {
        const next = withOwnMessage(entry, message, currentUserId(app));
        if (!moveToTop || !top || top.id === entry.id) return next;
        return { ...next, last_activity_at: timeAfter(activityTime(next), activityTime(top)) };
      };
      // An unsent copy has no place in the server's order: once something has followed it, it must cover nothing.
      const isOutdated = () =>
        isUnsentMessage(message) && heldEntry(message.conversation_id)?.last_message_id !== message.id;
      updateConversationAndLinks(message.conversation_id, update, (entry) => (isOutdated() ? entry : update(entry)));
    },
    refreshLastMessagePreview(message) {
      updateConversationAndLinks(message.conversation_id, (entry) =>
        withChangedMessage(entry, named(message, entry), currentUserId(app)),
      );
    },
  };
}

function mirror(link: Entry, chat: Entry): Entry {
  return link.space_link_kind === "target_user" ? toTargetUserLinkEntry(link, chat) : link;
}
