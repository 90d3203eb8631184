import { apiListMessages } from "../../core/endpoints/messages.ts";
import { stripCitations } from "../../core/messageText/citations.ts";
import { UnsendableError } from "../../core/requests/UnsendableError.ts";
import type { Message } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { conversationOfDraft, draftId } from "./composerDraft.ts";
import { composerState } from "./composerState.ts";
import { booksOf } from "./draftBinding.ts";
import { draftStore } from "./draftStore.ts";
import { joinDrafts } from "./joinDrafts.ts";

const OBSTACLES = {
  /** The first Enter after the edited message has gone sends nothing. */
  lost: "Править уже нечего. Нажмите ещё раз, чтобы отправить новым сообщением.",
  gone: "Редактируемое сообщение относится к другому чату или больше недоступно.",
  /** The user's last message is still on its way. */
  unsent: "Последнее сообщение ещё не отправлено. Изменить его можно, когда оно уйдёт.",
  /** From another window or device. */
  changed: "Пока вы редактировали, сообщение изменилось. Нажмите ещё раз, чтобы сохранить ваш вариант.",
};

export type Obstacle = keyof typeof OBSTACLES;

export interface LostEditHandlers {
  /** The message that this draft edits has gone. What the user has changed becomes the chat's ordinary draft. */
  endLostEdit(id: string, original: Message | undefined): Promise<void>;
  /** For one outside the loaded history. Rejects with what keeps it from being edited. */
  readEdited(
    accessToken: string,
    conversationId: string,
    messageId: string,
    obstacleIn: (message: Message) => Obstacle | undefined,
  ): Promise<Message>;
  /** Says why an Enter or an edit does nothing. */
  explain(obstacle: Obstacle): Promise<void>;
}

export function createLostEditHandlers(app: AppRuntime): LostEditHandlers {
  return {
    async endLostEdit(id, original) {
      const drafts = app.resource(draftStore);
      const conversationId = conversationOfDraft(id);
      const edit = drafts.getConversation(id);
      if (!edit) return;
      const isChanged = edit.body.trim() !== "" && edit.body !== stripCitations(original?.body ?? "");
      if (isChanged || edit.attachments.length > 0) {
        const held = drafts.getConversation(conversationId);
        // Whoever has left the edit is typing something else, and the caret has to stay at the end of that.
        const isLeft = id !== draftId(conversationId, "edit");
        const joined = held?.body && isLeft ? joinDrafts(edit, held, held) : joinDrafts(held, edit);
        void app.do.drafts.replaceDraft(conversationId, joined);
        booksOf(app, conversationId).hasLostEdit = true;
        if (app.slice(composerState).get().composerDraftConversationId === conversationId) {
          app.do.status.setNotice("Сообщение удалено. Ваш текст остался в поле ввода.");
        }
      }
      void app.do.drafts.replaceDraft(id, null);
    },

    async readEdited(accessToken, conversationId, messageId, obstacleIn) {
      const place = { aroundMessageId: messageId };
      const { messages } = await apiListMessages(accessToken, conversationId, 1, null, place);
      const message = messages.find(({ id }) => id === messageId);
      const obstacle = message ? obstacleIn(message) : "gone";
      if (!message || obstacle) throw new UnsendableError(OBSTACLES[obstacle ?? "gone"]);
      return message;
    },

    async explain(obstacle) {
      app.do.status.setNotice(OBSTACLES[obstacle]);
    },
  };
}
