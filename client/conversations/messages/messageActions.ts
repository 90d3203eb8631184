import {
  apiDeleteMessageForAll,
  apiHideMessages,
  apiPinMessage,
  apiToggleReaction,
  apiUnpinMessage,
} from "../../core/endpoints/messages.ts";
import { isConfirmedMessageId } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { dropStreamOf } from "../events/activityEvents.ts";
import { findOpenMessage, openConversation } from "../history/openConversation.ts";
import { hiddenMessageIdsOf, setHiddenMessageIds } from "../localChatState.ts";
import { currentLogin } from "../../session/login.ts";
import { currentSession } from "../../session/sessionState.ts";
import { withToggledReaction } from "./optimisticMessages.ts";
import { threadModes } from "./threadModeState.ts";

/**
 * What the user does to a message. Each is told its chat, since another may be open once this code has come. Failures go
 * to the error line.
 */
export interface MessageActions {
  toggleMessageReaction(conversationId: string, messageId: string, emoji: string): Promise<boolean>;
  setMessagePinned(conversationId: string, messageId: string, pinned: boolean): Promise<void>;
  deleteMessageForMe(conversationId: string, messageIds: readonly string[]): Promise<void>;
  deleteOpenChatMessageForAll(conversationId: string, messageId: string): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    messageActions: MessageActions;
  }
}

export function createMessageActions(app: AppRuntime): MessageActions {
  const open = app.slice(openConversation);

  /** Tells whether the server did it. An answer for someone who has left meanwhile changes nothing. */
  async function act<Reply>(
    request: (accessToken: string) => Promise<Reply>,
    failureText: string,
    apply?: (reply: Reply) => void,
  ): Promise<boolean> {
    const login = currentLogin(app);
    if (!login) return false;
    app.do.status.setErrorText("");
    try {
      const reply = await request(login.accessToken);
      if (login.isCurrent()) apply?.(reply);
      return true;
    } catch (error) {
      if (login.isCurrent()) app.do.status.showFailedAction(error, failureText);
      return false;
    }
  }

  return {
    toggleMessageReaction(conversationId, messageId, emoji) {
      const message = findOpenMessage(app, conversationId, messageId);
      const user = currentSession(app)?.user;
      const expected = message && user && withToggledReaction(message, emoji, user);
      return act((token) => {
        const toggle = () => apiToggleReaction(token, conversationId, messageId, emoji);
        return app.do.messages.changeMessage(toggle, expected);
      }, "Не удалось обновить реакцию");
    },

    async setMessagePinned(conversationId, messageId, pinned) {
      // Not with the answer: by then the bar may have shown the pin and been pressed.
      if (pinned && open.get().activeConversationId === conversationId) app.slice(threadModes).set({ pinnedBarId: "" });
      await act(
        (token) => (pinned ? apiPinMessage : apiUnpinMessage)(token, conversationId, messageId),
        pinned ? "Не удалось закрепить сообщение" : "Не удалось открепить сообщение",
        app.do.conversations.expectConversation(),
      );
    },

    async deleteMessageForMe(conversationId, messageIds) {
      const { account } = app;
      const { messages } = open.get().openWindow;
      if (!messageIds.every(isConfirmedMessageId)) {
        // The server has never heard of it, but the list may be showing it as the chat's last message.
        for (const id of messageIds) {
          app.do.messages.removeMessageLocally(id, conversationId);
          dropStreamOf(app, conversationId, id);
        }
        return app.do.listLoading.refreshConversationList();
      }
      app.do.messages.hideMessagesLocally(conversationId, messageIds);
      const upsertAnswer = app.do.conversations.expectConversation();
      const hidden = await act(
        (token) => apiHideMessages(token, conversationId, messageIds),
        "Не удалось удалить сообщение у вас",
        (reply) => {
          app.do.messages.hideMessagesLocally(conversationId, reply.message_ids ?? messageIds);
          if (reply.conversation) upsertAnswer(reply.conversation);
        },
      );
      if (hidden || app.account !== account) return;
      const stillHidden = hiddenMessageIdsOf(app, conversationId).filter((id) => !messageIds.includes(id));
      setHiddenMessageIds(app, conversationId, stillHidden);
      for (const message of messages) if (messageIds.includes(message.id)) app.do.messages.upsertMessage(message);
      await Promise.all([app.do.history.refreshConversationMessages(), app.do.listLoading.refreshConversationList()]);
    },

    async deleteOpenChatMessageForAll(conversationId, messageId) {
      await app.do.status.whileBusy(() =>
        act(
          (token) => app.do.messages.changeMessage(() => apiDeleteMessageForAll(token, conversationId, messageId)),
          "Не удалось удалить сообщение для всех",
        ),
      );
    },
  };
}
