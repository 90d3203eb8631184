import {
  apiDeleteMessageForAll,
  apiHideMessages,
  apiPinMessage,
  apiToggleReaction,
  apiUnpinMessage,
} from "../../core/endpoints/messageActions.ts";
import { isConfirmedMessageId } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { dropStreamOf } from "../events/activityEvents.ts";
import { openConversation } from "../history/openConversation.ts";
import { hiddenMessageIdsOf, setHiddenMessageIds } from "../localChatState.ts";
import { currentLogin } from "../../session/login.ts";

/** What the user does to one message of the open chat. Failures go to the error line. */
export interface MessageActions {
  toggleMessageReaction(messageId: string, emoji: string): Promise<boolean>;
  setMessagePinned(messageId: string, pinned: boolean): Promise<void>;
  deleteMessageForMe(...messageIds: string[]): Promise<void>;
  deleteOpenChatMessageForAll(messageId: string): Promise<void>;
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
    request: (accessToken: string, conversationId: string) => Promise<Reply>,
    apply: (reply: Reply) => void,
    failureText: string,
  ): Promise<boolean> {
    const login = currentLogin(app);
    const conversationId = open.get().activeConversationId;
    if (!login || !conversationId) return false;
    app.do.status.setErrorText("");
    try {
      const reply = await request(login.accessToken, conversationId);
      if (login.isCurrent()) apply(reply);
      return true;
    } catch (error) {
      if (login.isCurrent()) app.do.status.showFailedAction(error, failureText);
      return false;
    }
  }

  return {
    toggleMessageReaction: (messageId, emoji) =>
      act(
        (token, conversationId) => apiToggleReaction(token, conversationId, messageId, emoji),
        app.do.messages.expectChangedMessage(),
        "Не удалось обновить реакцию",
      ),

    async setMessagePinned(messageId, pinned) {
      // Not with the answer: by then the bar may have shown the pin and been pressed.
      if (pinned) open.set({ pinnedBarIndex: 0 });
      await act(
        (token, conversationId) => (pinned ? apiPinMessage : apiUnpinMessage)(token, conversationId, messageId),
        app.do.conversations.expectConversation(),
        pinned ? "Не удалось закрепить сообщение" : "Не удалось открепить сообщение",
      );
    },

    async deleteMessageForMe(...messageIds) {
      const { account } = app;
      const { conversationId, messages } = open.get().openWindow;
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
        (reply) => {
          app.do.messages.hideMessagesLocally(conversationId, reply.message_ids ?? messageIds);
          if (reply.conversation) upsertAnswer(reply.conversation);
        },
        "Не удалось удалить сообщение у вас",
      );
      if (hidden || app.account !== account) return;
      const stillHidden = hiddenMessageIdsOf(app, conversationId).filter((id) => !messageIds.includes(id));
      setHiddenMessageIds(app, conversationId, stillHidden);
      for (const message of messages) if (messageIds.includes(message.id)) app.do.messages.upsertMessage(message);
      await Promise.all([app.do.history.refreshConversationMessages(), app.do.listLoading.refreshConversationList()]);
    },

    async deleteOpenChatMessageForAll(messageId) {
      await app.do.status.whileBusy(() =>
        act(
          (token, conversationId) => apiDeleteMessageForAll(token, conversationId, messageId),
          app.do.messages.expectChangedMessage(),
          "Не удалось удалить сообщение для всех",
        ),
      );
    },
  };
}
