import { draftId } from "../../conversations/drafts/composerDraft.ts";
import { composerState } from "../../conversations/drafts/composerState.ts";
import { draftStore } from "../../conversations/drafts/draftStore.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { saveScheduleEdit } from "../scheduled/schedulePlanner.ts";

/** What is rare in an edit. */
export interface EditHandlers {
  /** Only the edit that was in the composer at the press. Whoever has left it before this code has come is told. */
  saveScheduleEdit(conversationId: string, messageId: string): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    edits: EditHandlers;
  }
}

export function createEditHandlers(app: AppRuntime): EditHandlers {
  return {
    async saveScheduleEdit(conversationId, messageId) {
      if (app.slice(composerState).get().composerEditingMessageId === messageId) return saveScheduleEdit(app);
      const left = app.resource(draftStore).getConversation(draftId(conversationId, "edit"));
      if (left?.editingMessageId !== messageId) return;
      app.do.status.setNotice("Запланированное сообщение не изменено: ваш вариант ждёт в поле ввода его чата.");
    },
  };
}
