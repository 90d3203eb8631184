import { correctionId } from "../../conversations/drafts/composerDraft.ts";
import { composerState } from "../../conversations/drafts/composerState.ts";
import { findOpenMessage } from "../../conversations/drafts/draftBinding.ts";
import { stripCitations } from "../../core/messageText/citations.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { editedScheduleId } from "../scheduled/scheduledEdit.ts";
import { saveScheduleEdit, schedulePlanner } from "../scheduled/schedulePlanner.ts";

/** What is rare in an edit. */
export interface EditHandlers {
  /** By a key that may have been meant for something else: what was changed waits above the field. */
  leaveEdit(): Promise<void>;
  saveScheduleEdit(): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    edits: EditHandlers;
  }
}

export function createEditHandlers(app: AppRuntime): EditHandlers {
  return {
    leaveEdit: async () => leaveEdit(app),
    saveScheduleEdit: () => saveScheduleEdit(app),
  };
}

function leaveEdit(app: AppRuntime): void {
  const { drafts } = app.do;
  const { composerDraftConversationId: chatId, composerEditingMessageId: id } = app.slice(composerState).get();
  const scheduled = app
    .slice(schedulePlanner)
    .get()
    .queue?.find((one) => one.id === editedScheduleId(id));
  const original = findOpenMessage(app, chatId, id) ?? scheduled;
  const edit = drafts.composerDraftSnapshot();
  const touchesFiles = edit && edit.attachments.length + (edit.removedAttachmentIds?.length ?? 0) > 0;
  if (edit && (touchesFiles || !original || stripCitations(original.body) !== edit.body)) {
    void drafts.replaceDraft(correctionId(chatId, id), edit);
  }
  drafts.cancelMessageEdit();
}
