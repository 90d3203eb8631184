import {
  apiMarkConversationRead,
  apiMarkConversationUnread,
  apiMarkMentionsRead,
  apiMarkReactionNotificationsSeen,
} from "../../core/endpoints/readState.ts";
import { isEarlierReadPosition } from "../../core/reading/readPosition.ts";
import type {
  ConversationReactionState,
  ConversationReadState,
  ConversationSummary,
} from "../../records/conversation.ts";
import { isConfirmedMessageId, type Message } from "../../records/message.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { openConversation } from "../history/openConversation.ts";
import { findConversation } from "../list/conversationList.ts";
import type { EntryUpdate } from "../list/listJournal.ts";
import { isTransientRequestError } from "../loadFailure.ts";
import { clearUnreadAnchor, setUnreadAnchor, unreadAnchorOf } from "../localChatState.ts";
import { currentLogin, currentUserId, isConnected } from "../../session/login.ts";
import { isPageHidden } from "../polling.ts";
import { readAcknowledgements, repeatReadings, unheardReadings } from "./readAcknowledgements.ts";
import { readAlong } from "./readingAlong.ts";
import { changeReactionNotices, noteUnseenReaction, withNotices } from "./unseenReactions.ts";

/**
 * Reports of what was seen fail in silence: the next message or reaction that comes into view reports again. A reading
 * that found no connection is also told by itself once there is one, or another one gets through.
 */
export interface ReadingHandlers {
  /** A chat that the user marked unread stays so while it is on screen, unless `clearManualUnread` says otherwise. */
  markConversationRead(
    conversationId: string,
    lastVisibleMessageId?: string,
    options?: { clearManualUnread?: boolean },
  ): Promise<void>;
  markChatUnread(conversationId: string, messageId?: string): Promise<void>;
  /** Takes the user's own unread mark off a chat, if it has one. */
  clearManualUnread(conversationId: string): void;
  markChatMentionsRead(messageIds: readonly string[]): Promise<void>;
  applyReadUpdate(state: ConversationReadState): void;
  applyReactionState(state: ConversationReactionState): void;
  claimReactionNotifications(notificationIds: readonly string[]): Promise<void>;
  acknowledgeReactionAnimations(notificationIds: readonly string[]): void;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    reading: ReadingHandlers;
  }
}

const CLAIM_LIMIT = 100;

const claimsInFlight = defineResource("reactionClaimsInFlight", "account", () => new Set<string>());

export function createReadingHandlers(app: AppRuntime): ReadingHandlers {
  const open = app.slice(openConversation);

  function isMarkedUnread(conversationId: string): boolean {
    return Boolean(unreadAnchorOf(app, conversationId) || findConversation(app, conversationId)?.manually_unread);
  }

  const reading: ReadingHandlers = {
    async markConversationRead(conversationId, lastVisibleMessageId, { clearManualUnread = false } = {}) {
      const login = currentLogin(app);
      if (!login || (lastVisibleMessageId !== undefined && !isConfirmedMessageId(lastVisibleMessageId))) return;
      if (!clearManualUnread && isMarkedUnread(conversationId)) return;
      const unheard = app.resource(unheardReadings);
      const earlier = unheard.get(conversationId);
      const state = await app
        .resource(readAcknowledgements)
        .run(currentUserId(app), conversationId, lastVisibleMessageId, clearManualUnread, () =>
          apiMarkConversationRead(login.accessToken, conversationId, { lastVisibleMessageId, clearManualUnread }),
        )
        .catch((error: unknown) => {
          if (lastVisibleMessageId && isTransientRequestError(error)) unheard.set(conversationId, lastVisibleMessageId);
          return null;
        });
      if (!state || !login.isCurrent()) return;
      // One that has failed meanwhile may reach further than this one.
      if (unheard.get(conversationId) === earlier) unheard.delete(conversationId);
      repeatReadings(app);
      if (!state.manually_unread) clearUnreadAnchor(app, conversationId);
      // When its event came first, messages that arrived since have been counted on top, and the answer would undo that.
      const isKnown =
        !clearManualUnread && state.read_at === findConversation(app, conversationId)?.read_at && isConnected(app);
      if (!isKnown) reading.applyReadUpdate(state);
    },

    async markChatUnread(conversationId, messageId) {
      const login = currentLogin(app);
      const { openWindow } = open.get();
      const isOpen = openWindow.conversationId === conversationId;
      const from = isOpen ? openWindow.messages.findLast(({ id }) => !messageId || id === messageId) : undefined;
      if (!login || (messageId && !from)) return;
      app.resource(readAcknowledgements).invalidate(conversationId);
      setUnreadAnchor(app, conversationId, from?.created_at ?? new Date().toISOString());
      app.do.conversations.updateConversationAndLinks(conversationId, (entry) => ({
        ...entry,
        manually_unread: true,
        unread_count: entry.unread_count || 1,
        oldest_unread_message_id: messageId ?? entry.oldest_unread_message_id,
      }));
      if (isOpen) app.do.history.showMarkedUnread(messageId);
      const upsertAnswer = app.do.conversations.expectConversation();
      try {
        const chat = await apiMarkConversationUnread(login.accessToken, conversationId, { messageId });
        if (login.isCurrent()) upsertAnswer(chat);
      } catch (error) {
        if (login.isCurrent()) app.do.status.showFailedAction(error, "Не удалось пометить чат непрочитанным");
      }
    },

    clearManualUnread(conversationId) {
      if (!isMarkedUnread(conversationId)) return;
      clearUnreadAnchor(app, conversationId);
      app.do.conversations.updateConversationAndLinks(conversationId, (entry) => ({
        ...entry,
        manually_unread: false,
      }));
      // Without a message all of the chat would be read, also what has come since and is still below the screen.
      const firstId = findConversation(app, conversationId)?.oldest_unread_message_id || undefined;
      void reading.markConversationRead(conversationId, firstId, { clearManualUnread: true });
    },

    async markChatMentionsRead(messageIds) {
      const login = currentLogin(app);
      const conversationId = open.get().activeConversationId;
      if (!login || !conversationId || messageIds.length === 0) return;
      const upsertAnswer = app.do.conversations.expectConversation();
      const reply = await apiMarkMentionsRead(login.accessToken, conversationId, [...messageIds]).catch(() => null);
      if (!reply || !login.isCurrent()) return;
      if (reply.conversation) upsertAnswer(reply.conversation);
      app.do.messages.transformMessages(conversationId, (message) =>
        reply.message_ids?.includes(message.id)
          ? withMentionsRead(message, currentUserId(app), reply.read_at)
          : message,
      );
    },

    applyReadUpdate(state) {
      const id = state.conversation_id;
      if (state.reader_user_id !== currentUserId(app)) return;
      if (isEarlierReadPosition(state.read_at, findConversation(app, id)?.read_at)) return;
      if (state.manually_unread) app.resource(readAcknowledgements).invalidate(id);
      if (!state.unread_count) clearUnreadAnchor(app, id);
      const update: EntryUpdate = (entry) => ({
        ...entry,
        read_at: state.read_at || entry.read_at,
        unread_count: state.unread_count ?? 0,
        oldest_unread_message_id: state.oldest_unread_message_id || undefined,
        manually_unread: Boolean(state.manually_unread),
      });
      // A copy that knows of this reading may have counted later messages too.
      readAlong(app, () =>
        app.do.conversations.updateConversationAndLinks(id, update, (entry) =>
          knowsOfReading(entry, state) ? entry : update(entry),
        ),
      );
    },

    applyReactionState({ conversation_id: id, last_activity_at, latest_unseen_reaction, unseen_reaction_count }) {
      app.do.conversations.updateConversationAndLinks(id, (entry) => ({
        ...entry,
        last_activity_at: last_activity_at || entry.last_activity_at,
        latest_unseen_reaction,
        unseen_reaction_count,
      }));
      if (unseen_reaction_count) noteUnseenReaction(app, { id, latest_unseen_reaction });
      else changeReactionNotices(app, "unseenReactions", id, () => []);
    },

    async claimReactionNotifications(notificationIds) {
      const login = currentLogin(app);
      const conversationId = open.get().activeConversationId;
      const inFlight = app.resource(claimsInFlight);
      const ids = [...new Set(notificationIds)].filter((id) => id && !inFlight.has(id)).slice(0, CLAIM_LIMIT);
      if (!login || !conversationId || ids.length === 0 || isPageHidden()) return;
      for (const id of ids) inFlight.add(id);
      const reply = await apiMarkReactionNotificationsSeen(login.accessToken, conversationId, ids).catch(() => null);
      for (const id of ids) inFlight.delete(id);
      if (!reply || !login.isCurrent()) return;
      changeReactionNotices(app, "unseenReactions", conversationId, (held) =>
        held.filter(({ id }) => !ids.includes(id)),
      );
      changeReactionNotices(app, "reactionAnimations", conversationId, (held) =>
        withNotices(held, reply.claimed_notifications ?? []),
      );
      if (reply.state) reading.applyReactionState(reply.state);
    },

    acknowledgeReactionAnimations(ids) {
      changeReactionNotices(app, "reactionAnimations", open.get().activeConversationId, (held) =>
        held.filter(({ id }) => !ids.includes(id)),
      );
    },
  };
  return reading;
}

function knowsOfReading(entry: ConversationSummary, state: ConversationReadState): boolean {
  if (entry.read_at === state.read_at) return !entry.manually_unread === !state.manually_unread;
  return isEarlierReadPosition(state.read_at, entry.read_at);
}

function withMentionsRead(message: Message, userId: string, read_at: string | undefined): Message {
  const mentions = message.mentions?.map((mention) =>
    mention.user_id === userId && !mention.read_at ? { ...mention, read_at } : mention,
  );
  return { ...message, mentions };
}
