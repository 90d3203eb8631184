import type { ComposerSnapshot } from "../../core/messageText/composerSnapshot.ts";
import type { Message } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { layout } from "../../frame/layout/layoutState.ts";
import { stripCitations } from "../../core/messageText/citations.ts";
import { openConversation } from "../history/openConversation.ts";
import { findConversation } from "../list/conversationList.ts";
import { typingSignal } from "../sending/typingSignal.ts";
import { canEditMessage } from "./canEditMessage.ts";
import { snapshotOfMessage } from "./composerDraft.ts";
import { composerContent, composerField, composerState } from "./composerState.ts";
import { type DraftBinding, findOpenMessage, writableConversationId } from "./draftBinding.ts";

/** What the user does to the open chat's composer. */
export interface ComposerActions {
  /** Every change of the text. */
  applyComposerSnapshot(snapshot: ComposerSnapshot): void;
  /** `message` serves when the open window does not hold the id. */
  selectReplyTarget(messageId: string, message?: Message): void;
  clearReplyTarget(): void;
  /** The message's text takes the place of whatever the composer holds. */
  startMessageEdit(message: Message): void;
  editLastMessage(): void;
  cancelMessageEdit(): void;
  insertQuote(text: string, messageId?: string): void;
  focusComposer(): void;
}

export function createComposerActions(app: AppRuntime, binding: DraftBinding): ComposerActions {
  const composer = app.slice(composerState);
  const field = app.resource(composerField);

  function isEditable(message: Message): boolean {
    return canEditMessage(message, findConversation(app, message.conversation_id), app.account?.userId ?? "");
  }

  function setReplyTarget(composerReplyTarget: Message | null) {
    app.resource(composerContent).composerReplyToIdLatest = composerReplyTarget?.id ?? "";
    composer.set({ composerReplyTarget });
    binding.markComposerChanged();
  }

  /** A frame later, when the menu that asked for it has closed and given its focus back. */
  function focusComposer() {
    if (field.current) requestAnimationFrame(() => field.current?.focus());
  }

  function startMessageEdit(message: Message) {
    if (message.conversation_id !== writableConversationId(app) || !isEditable(message)) return;
    const body = stripCitations(message.body);
    const { mentions } = snapshotOfMessage(message);
    Object.assign(app.resource(composerContent), {
      snapshot: { body, mentions },
      composerReplyToIdLatest: "",
      quoteSources: [],
    });
    composer.set(({ composerSyncKey }) => ({
      composerReplyTarget: null,
      composerEditingMessageId: message.id,
      composerHasText: body.trim() !== "",
      composerSyncKey: composerSyncKey + 1,
    }));
    binding.markComposerChanged();
    focusComposer();
  }

  function cancelMessageEdit() {
    const { composerEditingMessageId, composerDraftConversationId } = composer.get();
    if (!composerEditingMessageId) return;
    binding.discardConversationDraft(composerDraftConversationId);
    focusComposer();
  }

  return {
    focusComposer,
    startMessageEdit,
    cancelMessageEdit,
    clearReplyTarget: () => setReplyTarget(null),

    applyComposerSnapshot(snapshot) {
      const conversationId = writableConversationId(app);
      if (!conversationId) return;
      const content = app.resource(composerContent);
      const composerHasText = snapshot.body.trim() !== "";
      content.snapshot = snapshot;
      if (!composerHasText) content.quoteSources = [];
      composer.set({ composerHasText });
      binding.markComposerChanged();
      app.resource(typingSignal).typed(conversationId);
    },

    selectReplyTarget(messageId, message) {
      const conversationId = writableConversationId(app);
      if (!conversationId) return;
      const given = message?.id === messageId && message.conversation_id === conversationId ? message : null;
      // An edit cannot answer anything, and would hide the reply.
      cancelMessageEdit();
      setReplyTarget(findOpenMessage(app, conversationId, messageId) ?? given);
      if (app.slice(layout).get().layoutMode !== "phone") focusComposer();
    },

    editLastMessage() {
      const last = app.slice(openConversation).get().openWindow.messages.findLast(isEditable);
      if (last) startMessageEdit(last);
    },

    insertQuote(text, messageId) {
      const quoted = text.replace(/\r\n?/g, "\n").trim();
      if (!quoted || !writableConversationId(app)) return;
      field.current?.appendQuote(quoted);
      if (messageId) app.resource(composerContent).quoteSources.push({ text: quoted, messageId });
      focusComposer();
    },
  };
}
