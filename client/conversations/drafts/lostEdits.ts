import { stripCitations } from "../../core/messageText/citations.ts";
import type { Message } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { conversationOfDraft, draftId } from "./composerDraft.ts";
import { composerState } from "./composerState.ts";
import { draftStore } from "./draftStore.ts";
import { joinDrafts } from "./joinDrafts.ts";

export interface LostEditHandlers {
  /** The message that this draft edits has gone. What the user has changed becomes the chat's ordinary draft. */
  endLostEdit(id: string, original: Message | undefined): Promise<void>;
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
        if (app.slice(composerState).get().composerDraftConversationId === conversationId) {
          app.do.status.setNotice("Сообщение удалено. Ваш текст остался в поле ввода.");
        }
      }
      void app.do.drafts.replaceDraft(id, null);
    },
  };
}
