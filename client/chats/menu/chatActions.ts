import { changeOnServer } from "../../conversations/list/changeOnServer.ts";
import { findConversation } from "../../conversations/list/conversationList.ts";
import type { PinScope } from "../../conversations/list/sidebarFilterRules.ts";
import {
  apiClearConversationHistory,
  apiDeleteChat,
  apiMuteConversation,
  apiPinChat,
  apiUnpinChat,
} from "../../core/endpoints/conversations.ts";
import type { ConversationSummary, PinState } from "../../records/conversation.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { spaceWidePinScope } from "../marks/pins.ts";

export type PinKind = NonNullable<PinState["pin_kind"]>;

export interface ChatDeletion {
  mode: "delete" | "block";
  deleteHistoryForMe: boolean;
}

/** What a chat means to this user alone, apart from a pin for everyone. */
export interface ChatActions {
  setConversationMuted(conversationId: string, muted: boolean): Promise<void>;
  /** In the list that was `shown` at the press: the sidebar may have gone on to another by now. */
  pinConversation(entryId: string, kind: PinKind, shown: PinScope): Promise<void>;
  unpinConversation(pinId: string): Promise<void>;
  /** This and the next close their confirmation, whatever becomes of them. */
  confirmClearChat(conversationId: string): Promise<void>;
  confirmChatVisibilityChange(conversationId: string, deletion: ChatDeletion): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    chatActions: ChatActions;
  }
}

export function createChatActions(app: AppRuntime): ChatActions {
  const closeQuestion = () => app.do.navigation.showDialog(null);

  /** A list that fails to load says so itself: the change has been made all the same. */
  function finish(statusText: string) {
    app.do.status.setStatusText(statusText);
    void app.do.listLoading.refreshConversationListAnew();
  }

  return {
    setConversationMuted(conversationId, muted) {
      const upsertAnswer = app.do.conversations.expectConversation();
      return changeOnServer(app, {
        request: (token) => apiMuteConversation(token, conversationId, muted),
        apply: upsertAnswer,
        failure: "Не удалось обновить настройки уведомлений",
      });
    },

    async pinConversation(entryId, pin_kind, shown) {
      const entry = findConversation(app, entryId);
      if (!entry) return;
      const scope = pin_kind === "personal" ? shown : spaceWidePinScope(entry, shown);
      if (!scope) return app.do.status.setErrorText("Закрепить для всех можно только в пространстве.");
      const pin = { ...listEntryOpenTarget(entry), ...scope, scope_id: scope.scope_id || undefined, pin_kind };
      await changeOnServer(app, {
        request: (token) => apiPinChat(token, pin),
        apply: () => finish(pin_kind === "personal" ? "Чат закреплен." : "Чат закреплен для всех."),
        failure: "Не удалось закрепить чат",
      });
    },

    unpinConversation: (pinId) =>
      changeOnServer(app, {
        request: (token) => apiUnpinChat(token, pinId),
        apply: () => finish("Чат откреплен."),
        failure: "Не удалось открепить чат",
      }),

    async confirmClearChat(conversationId) {
      app.do.status.setNotice("");
      await changeOnServer(app, {
        request: (token) => apiClearConversationHistory(token, conversationId),
        apply() {
          app.do.messages.clearConversationLocally(conversationId);
          app.do.status.setNotice("История чата очищена только для вас.");
        },
        failure: "Не удалось очистить чат",
      });
      closeQuestion();
    },

    async confirmChatVisibilityChange(conversationId, deletion) {
      // Read before the request, whose event may take the chat away sooner than its answer comes.
      const chat = findConversation(app, conversationId);
      const blocks = deletion.mode === "block";
      app.do.status.setNotice("");
      await changeOnServer(app, {
        request: (token) => apiDeleteChat(token, conversationId, deletion),
        apply() {
          // Once unblocked, the person's chat is back as it was.
          app.do.opening.removeConversationLocally(conversationId, { isGivenUp: !blocks });
          if (blocks && chat?.type === "dm" && chat.peer_user_id) {
            void app.do.safety.rememberBlockedUser(chat.peer_user_id, chat.peer_display_name || chat.title || "");
          }
          finish(blocks ? "Чат скрыт и заблокирован только для вас." : "Чат удален только для вас.");
        },
        failure: "Не удалось изменить видимость чата",
      });
      closeQuestion();
    },
  };
}

/** How a request names an entry of the list. */
function listEntryOpenTarget({ id, space_link_id, open_conversation_id }: ConversationSummary) {
  return space_link_id ? { space_link_id } : { conversation_id: open_conversation_id || id };
}
