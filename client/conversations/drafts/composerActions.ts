import type { ComposerSnapshot, MentionRange } from "../../core/messageText/composerSnapshot.ts";
import type { Message } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { isTouchedPhone } from "../../frame/layout/layoutState.ts";
import { openConversation } from "../history/openConversation.ts";
import { findConversation } from "../list/conversationList.ts";
import { typingSignal } from "../sending/typingSignal.ts";
import { canEditMessage } from "./canEditMessage.ts";
import { correctionId, type DraftContent, draftId, editOf, isUntouchedEdit, NO_FILES } from "./composerDraft.ts";
import { composerContent, composerField, composerState } from "./composerState.ts";
import { booksOf, composerMode, type DraftBinding, findOpenMessage, writableConversationId } from "./draftBinding.ts";
import { draftStore } from "./draftStore.ts";

const STILL_LEAVING = "Последнее сообщение ещё не отправлено. Изменить его можно, когда оно уйдёт.";

/** What the user does to the open chat's composer. */
export interface ComposerActions {
  /** Every change of the text. */
  applyComposerSnapshot(snapshot: ComposerSnapshot): void;
  /** A text that was not typed: the field takes it in place of its own. */
  setComposerText(body: string, mentions?: readonly MentionRange[]): void;
  setComposerFiles(files: readonly File[]): void;
  /** `message` serves when the open window does not hold the id. */
  selectReplyTarget(messageId: string, message?: Message): void;
  clearReplyTarget(): void;
  /** The draft waits, and comes back when the edit ends. */
  startMessageEdit(message: Message): void;
  /** Puts a correction that was not saved back into the composer. */
  resumeCorrection(conversationId: string, messageId: string): void;
  editLastMessage(): void;
  cancelMessageEdit(): void;
  /** For a message of its own: what is being edited or forwarded waits above the field. */
  makeRoom(): void;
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

  /** What has been changed in the edit under way is kept as an unsaved correction. Without an id that just ends. */
  function replaceEdit(conversationId: string, messageId: string, fresh: DraftContent | null = null) {
    const store = app.resource(draftStore);
    const id = draftId(conversationId, "edit");
    const current = store.getConversation(id);
    if (current?.editingMessageId === messageId) return;
    if (current && !isUntouchedEdit(current)) {
      void binding.replaceDraft(correctionId(conversationId, current.editingMessageId), current);
    }
    void binding.replaceDraft(id, store.getConversation(correctionId(conversationId, messageId)) ?? fresh);
    void binding.replaceDraft(correctionId(conversationId, messageId), null);
  }

  /** It waits in its card, and its note with it. */
  function putForwardBehind(conversationId: string) {
    if (composerMode(app) !== "forward") return;
    const books = booksOf(app, conversationId);
    books.forwarding = { ...books.forwarding, isBehind: true };
    binding.loadDraftIntoComposer(conversationId);
  }

  function makeRoom() {
    const conversationId = writableConversationId(app);
    putForwardBehind(conversationId);
    if (composerMode(app) === "edit") replaceEdit(conversationId, "");
  }

  function startMessageEdit(message: Message) {
    if (message.conversation_id !== writableConversationId(app) || !isEditable(message)) return;
    putForwardBehind(message.conversation_id);
    replaceEdit(message.conversation_id, message.id, editOf(message));
    focusComposer();
  }

  function cancelMessageEdit() {
    const { composerEditingMessageId, composerDraftConversationId } = composer.get();
    if (!composerEditingMessageId) return;
    void binding.replaceDraft(draftId(composerDraftConversationId, "edit"), null);
    focusComposer();
  }

  function setComposerText(body: string, mentions: readonly MentionRange[] = []) {
    if (!takeText({ body, mentions })) return;
    composer.set(({ composerSyncKey }) => ({ composerSyncKey: composerSyncKey + 1 }));
  }

  function takeText(snapshot: ComposerSnapshot): boolean {
    if (!writableConversationId(app)) return false;
    const content = app.resource(composerContent);
    const composerHasText = snapshot.body.trim() !== "";
    content.snapshot = snapshot;
    if (composerHasText) composer.set({ composerSticker: null });
    else content.quotes = null;
    composer.set({ composerHasText, composerHasMentions: snapshot.mentions.length > 0 });
    for (const watcher of content.watchers) watcher();
    binding.markComposerChanged();
    return true;
  }

  return {
    focusComposer,
    makeRoom,
    startMessageEdit,
    cancelMessageEdit,
    setComposerText,
    clearReplyTarget: () => setReplyTarget(null),
    resumeCorrection: replaceEdit,

    setComposerFiles(files) {
      if (!writableConversationId(app) || composerMode(app) === "forward") return;
      composer.set({ composerFiles: files.length > 0 ? files : NO_FILES });
      binding.markComposerChanged();
    },

    applyComposerSnapshot(snapshot) {
      if (takeText(snapshot)) app.resource(typingSignal).typed(writableConversationId(app));
    },

    selectReplyTarget(messageId, message) {
      const conversationId = writableConversationId(app);
      if (!conversationId) return;
      const given = message?.id === messageId && message.conversation_id === conversationId ? message : null;
      const target = findOpenMessage(app, conversationId, messageId) ?? given;
      makeRoom();
      setReplyTarget(target);
      if (!isTouchedPhone()) focusComposer();
    },

    editLastMessage() {
      const { messages } = app.slice(openConversation).get().openWindow;
      // While a text is on its way, an older one in its place would be corrected by mistake.
      const isComing = (message?: Message) => message?.body && message.delivery_status === "pending";
      const last = messages.findLast((message) => isComing(message) || isEditable(message));
      if (isComing(last)) app.do.status.setNotice(STILL_LEAVING);
      else if (last) startMessageEdit(last);
    },
  };
}
