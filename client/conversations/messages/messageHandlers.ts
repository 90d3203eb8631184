import { VIRTUALIZED_HISTORY_ENABLED } from "../../core/config/buildSettings.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import {
  isConfirmedMessageId,
  isOwnMessage,
  isUnsentMessage,
  isVisibleMessage,
  type Attachment,
  type Message,
  type MessagePreview,
} from "../../records/message.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { createChangeLog } from "../changeLog.ts";
import { historyJournal, type MessageChange } from "../history/historyJournal.ts";
import { findOpenMessage, openConversation } from "../history/openConversation.ts";
import { presentMessage } from "../history/presentMessages.ts";
import { loadedMessages, threadCache } from "../history/threadCache.ts";
import { findConversation } from "../list/conversationList.ts";
import { hiddenMessageIdsOf, setHiddenMessageIds } from "../localChatState.ts";
import { currentUserId } from "../../session/login.ts";
import { timeAfter } from "../ordering.ts";
import { changeReactionNotices } from "../reading/unseenReactions.ts";
import { type Keeping, outbox } from "../sending/outbox.ts";
import { withStoredHistory } from "../storedHistory/storedHistory.ts";
import { requestIdOf, withEachMessage, withMessage, withMessageBeforeGap, withoutMessages } from "./messageMerge.ts";
import { attachReplyPreview, buildReplyPreview } from "./optimisticMessages.ts";
import { threadModes } from "./threadModeState.ts";

/** A send under way. Its sender holds the same record, and so learns of a confirmation that came as an event. */
export interface PendingSend {
  readonly conversationId: string;
  readonly messageId: string;
  confirmed: boolean;
  onConfirmed?(): void;
}

/** A message lives in the open window, in the cached one and in pages still loading. These change all three at once. */
export interface MessageHandlers {
  /** Adds the message or merges it into its held copy; a deleted one is taken out. */
  upsertMessage(message: Message, existingOnly?: boolean): void;
  /** An event's copy of a message that was edited, deleted or reacted to. */
  applyChangedMessage(message: Message): void;
  /**
   * Makes a request that answers with the changed message. `expected` shows at once, since a server takes its time, and
   * goes again when the request fails.
   */
  changeMessage(request: () => Promise<Message>, expected?: Message | null): Promise<void>;
  patchMessage(messageId: string, conversationId: string, patch: Partial<Message>): void;
  patchMessageAttachment(
    conversationId: string,
    messageId: string,
    attachmentId: string,
    patch: Partial<Attachment>,
  ): void;
  /** `change` returns the message itself when it has nothing to change. */
  transformMessages(conversationId: string, change: (message: Message) => Message): void;
  raiseViewCounts(conversationId: string, counts: Partial<Record<string, number>> | undefined): void;
  removeMessageLocally(messageId: string, conversationId: string): void;
  hideMessagesLocally(conversationId: string, messageIds: readonly string[], conversation?: ConversationSummary): void;
  clearConversationLocally(conversationId: string): void;
  /** Also hands it to the outbox, which keeps it until it is confirmed or removed. */
  showOptimisticMessage(message: Message, keeping?: Keeping): PendingSend | undefined;
  registerPendingSend(message: Message): PendingSend | undefined;
  dropPendingSend(clientRequestId: string): void;
  /** The server's copy of an own message, from the answer to its send or from an event, whichever comes. */
  applySentMessage(message: Message, replyTarget?: Message | null): void;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    messages: MessageHandlers;
  }
}

/** By client request id. */
const pendingSends = defineResource("pendingSends", "account", () => new Map<string, PendingSend>());

const changedMessageIds = defineResource("changedMessageIds", "account", () => createChangeLog<string>());

export function createMessageHandlers(app: AppRuntime): MessageHandlers {
  const open = app.slice(openConversation);

  function recordMessageMutation(conversationId: string, change: MessageChange) {
    app.resource(historyJournal).record(conversationId, change);
    app.resource(threadCache).change(conversationId, change);
    const { openWindow, hasNewerHistory } = open.get();
    if (openWindow.conversationId !== conversationId) return;
    const messages = change(openWindow.messages, !hasNewerHistory);
    if (messages !== openWindow.messages) app.do.history.replaceMessages(messages);
  }

  /** A chat's list entry names an own message by the id that it had before it was sent. */
  function lastMessageIdBefore({ id, conversation_id }: Message) {
    const { openWindow, hasNewerHistory, cachedHistoryUnconfirmed } = open.get();
    const isOpen = openWindow.conversationId === conversation_id && !hasNewerHistory && !cachedHistoryUnconfirmed;
    const last = isOpen && openWindow.messages.findLast((held) => held.id !== id && !isUnsentMessage(held));
    return last ? last.id : findConversation(app, conversation_id)?.last_message_id;
  }

  /** The answers to a message repeat its words, which may be wrong now or meant for nobody. */
  function quoteAnew(conversationId: string, reply_preview: MessagePreview) {
    for (const { id, reply_to_message_id: quotedId } of loadedMessages(app, conversationId))
      if (quotedId === reply_preview.message_id) handlers.patchMessage(id, conversationId, { reply_preview });
  }

  function removeMessages(conversationId: string, ids: readonly string[]) {
    for (const id of ids) app.resource(outbox).withdraw(id);
    if (VIRTUALIZED_HISTORY_ENABLED) {
      for (const id of ids.filter(isConfirmedMessageId))
        void withStoredHistory(app, (history, account) => history.tell(account, conversationId, { id, deleted: true }));
    }
    app.do.drafts.forgetMessages(conversationId, ids);
    recordMessageMutation(conversationId, (held) => withoutMessages(held, ids));
    for (const id of ids) quoteAnew(conversationId, { message_id: id, content_kind: "deleted", unavailable: true });
    const { selectedMessages } = app.slice(threadModes).get();
    if (selectedMessages.length > 0)
      app.slice(threadModes).set({ selectedMessages: withoutMessages(selectedMessages, ids) });
  }

  function takeChangedMessage(changed: Message) {
    // What is empty is left out on the wire, and a merge would then keep what has gone for ever.
    const { mentions = [], attachments = [], edited_at } = changed;
    const reactions = (isVisibleMessage(changed) && changed.reactions) || [];
    const before = loadedMessages(app, changed.conversation_id).find(({ id }) => id === changed.id);
    handlers.upsertMessage({ ...changed, mentions, attachments, reactions, edited_at }, true);
    // One that lies too far back to be loaded may still be quoted here.
    const isReworded = before ? before.body !== changed.body : Boolean(changed.edited_at);
    if (isReworded && isVisibleMessage(changed))
      quoteAnew(changed.conversation_id, buildReplyPreview(presentMessage(app, changed)));
    app.do.conversations.refreshLastMessagePreview(changed);
    changeReactionNotices(app, "unseenReactions", changed.conversation_id, (held) =>
      held.filter(({ message_id, emoji }) => message_id !== changed.id || reactions.some((r) => r.emoji === emoji)),
    );
  }

  const handlers: MessageHandlers = {
    upsertMessage(message, existingOnly = false) {
      const { id, conversation_id: conversationId } = message;
      if (!isVisibleMessage(message)) return removeMessages(conversationId, [id]);
      if (hiddenMessageIdsOf(app, conversationId).includes(id)) return;
      const shown = presentMessage(app, message);
      if (VIRTUALIZED_HISTORY_ENABLED && !isUnsentMessage(message)) {
        const news = { id, copy: message, existingOnly, follows: lastMessageIdBefore(message) };
        void withStoredHistory(app, (history, account) => history.tell(account, conversationId, news));
      }
      recordMessageMutation(conversationId, (held, reachesEnd) =>
        reachesEnd || isUnsentMessage(shown)
          ? withMessage(held, shown, existingOnly)
          : withMessageBeforeGap(held, shown),
      );
    },

    applyChangedMessage(message) {
      app.resource(changedMessageIds).record(message.id);
      takeChangedMessage(message);
    },

    async changeMessage(request, expected) {
      const { account } = app;
      const changedSince = app.resource(changedMessageIds).watch();
      function show(message: Message) {
        if (app.account !== account) return;
        // Events come in order, and the request has one of its own: once they speak of the message, they know best.
        if (!isVisibleMessage(message) || !changedSince().includes(message.id)) takeChangedMessage(message);
      }
      const before = expected && findOpenMessage(app, expected.conversation_id, expected.id);
      if (expected) show(expected);
      try {
        show(await request());
      } catch (error) {
        if (before) show(before);
        throw error;
      }
    },

    patchMessage(messageId, conversationId, patch) {
      if (VIRTUALIZED_HISTORY_ENABLED) {
        const news = { id: messageId, fields: patch };
        void withStoredHistory(app, (history, account) => history.tell(account, conversationId, news));
      }
      handlers.transformMessages(conversationId, (held) => (held.id === messageId ? { ...held, ...patch } : held));
    },

    patchMessageAttachment(conversationId, messageId, attachmentId, patch) {
      if (VIRTUALIZED_HISTORY_ENABLED) {
        const news = { id: messageId, attachmentId, patch };
        void withStoredHistory(app, (history, account) => history.tell(account, conversationId, news));
      }
      handlers.transformMessages(conversationId, (held) => {
        if (held.id !== messageId) return held;
        const attachments = held.attachments?.map((file) => (file.id === attachmentId ? { ...file, ...patch } : file));
        return { ...held, attachments };
      });
    },

    transformMessages: (conversationId, change) =>
      recordMessageMutation(conversationId, (held) => withEachMessage(held, change)),

    raiseViewCounts(conversationId, counts) {
      handlers.transformMessages(conversationId, (message) => {
        const view_count = counts?.[message.id] ?? 0;
        return view_count > (message.view_count ?? 0) ? { ...message, view_count } : message;
      });
    },

    removeMessageLocally: (messageId, conversationId) => removeMessages(conversationId, [messageId]),

    hideMessagesLocally(conversationId, messageIds, conversation) {
      const ids = messageIds.map((id) => id.trim()).filter(Boolean);
      if (!conversationId || ids.length === 0) return;
      setHiddenMessageIds(app, conversationId, [...new Set([...hiddenMessageIdsOf(app, conversationId), ...ids])]);
      removeMessages(conversationId, ids);
      if (conversation) app.do.conversations.upsertConversation(conversation);
    },

    clearConversationLocally(conversationId) {
      app.do.drafts.forgetMessages(conversationId);
      app.resource(historyJournal).record(conversationId, () => []);
      app.resource(threadCache).invalidateCachedWindow(conversationId);
      app.do.conversations.updateConversationAndLinks(conversationId, (entry) => ({
        ...entry,
        last_message_preview: "",
        last_message_id: undefined,
        last_message_at: undefined,
        unread_count: 0,
      }));
      if (open.get().activeConversationId === conversationId) app.do.history.showEmptyHistory();
    },

    showOptimisticMessage(message, keeping = {}) {
      const unsent = app.resource(outbox);
      const chat = findConversation(app, message.conversation_id);
      // Those written before it may have been moved behind a message of the server's.
      const previous = unsent.messagesOf(message.conversation_id).at(-1)?.created_at;
      const created_at = timeAfter(timeAfter(message.created_at, chat?.last_message_at), previous);
      const newest = { ...message, created_at };
      const pending = handlers.registerPendingSend(newest);
      unsent.keep(newest, keeping);
      if (open.get().activeConversationId === message.conversation_id) app.do.history.jumpToBottom();
      handlers.upsertMessage(newest);
      app.do.conversations.updateOwnLastMessage(newest, { moveToTop: true });
      return pending;
    },

    registerPendingSend(message) {
      if (!requestIdOf(message)) return undefined;
      const pending = { conversationId: message.conversation_id, messageId: message.id, confirmed: false };
      app.resource(pendingSends).set(requestIdOf(message), pending);
      return pending;
    },

    dropPendingSend(clientRequestId) {
      app.resource(pendingSends).delete(clientRequestId.trim());
    },

    applySentMessage(message, replyTarget) {
      const pending = app.resource(pendingSends).get(requestIdOf(message));
      if (pending?.conversationId === message.conversation_id && isOwnMessage(message, currentUserId(app))) {
        pending.confirmed = true;
        pending.onConfirmed?.();
        handlers.dropPendingSend(requestIdOf(message));
      }
      const sent = attachReplyPreview(message, replyTarget);
      handlers.upsertMessage(sent);
      app.resource(outbox).settle(sent);
      // A repeated request can be answered with a message that has been deleted since.
      if (isVisibleMessage(sent)) app.do.conversations.updateOwnLastMessage(sent);
      else removeMessages(sent.conversation_id, [`local-${requestIdOf(sent)}`]);
      app.do.drafts.reconcileFailedSend(sent);
    },
  };
  return handlers;
}
