import {
  type ComposerSnapshot,
  EMPTY_SNAPSHOT,
  type MentionRange,
  sameSnapshot,
} from "../../core/messageText/composerSnapshot.ts";
import { isTouchedPhone } from "../../frame/layout/layoutState.ts";
import { isOwnMessage, isUnsentMessage, type Message } from "../../records/message.ts";
import { keepIfSame, keepListIfSame } from "../../records/sameRecord.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentSession } from "../../session/sessionState.ts";
import { canEditMessage } from "../display/conversationTexts.ts";
import { findOpenMessage, openConversation } from "../history/openConversation.ts";
import { findConversation } from "../list/conversationList.ts";
import { typingSignal } from "../sending/typingSignal.ts";
import {
  BLANK_DRAFT,
  type ComposerDraft,
  conversationOfDraft,
  type DraftContent,
  draftId,
  draftOf,
  editOf,
  isUntouchedEdit,
  isWorthKeeping,
  joinDrafts,
  NO_FILES,
} from "./composerDraft.ts";
import {
  composerField,
  composerMode,
  composerState,
  type PendingForwardDraft,
  writableConversationId,
} from "./composerState.ts";
import { draftStore } from "./draftStore.ts";

const STILL_LEAVING = "Последнее сообщение ещё не отправлено. Изменить его можно, когда оно уйдёт.";

/** What is written in the open chat and not sent. `draftStore` holds it, and the field shows the topmost draft there. */
export interface ComposerHandlers {
  /** The draft in the field, as last typed. */
  composerDraftSnapshot(): ComposerDraft | null;
  loadDraftIntoComposer(conversationId: string): void;
  /** Empties the composer and leaves the drafts alone. */
  resetComposer(): void;

  /** The field reports typing. */
  applyComposerSnapshot(snapshot: ComposerSnapshot): void;
  /** Any other change of the draft in the field. */
  changeDraft(fields: Partial<DraftContent>): void;
  setComposerText(body: string, mentions?: readonly MentionRange[]): void;
  setComposerFiles(files: readonly File[]): void;
  /** `message` serves when the open window does not hold the id. */
  selectReplyTarget(messageId: string, message?: Message): void;
  clearReplyTarget(): void;
  focusComposer(): void;

  startMessageEdit(message: Message): void;
  editLastMessage(): void;
  cancelMessageEdit(): void;
  /** Gives the field to an edit or a forward: as it was left, if it had been begun. */
  openDraft(id: string, fresh?: DraftContent): void;
  /** For a message of its own: what covers the chat's draft waits above the field. */
  setDraftsAside(): void;

  /** Any draft of any chat, written at once. If it is in the field, the field follows. */
  replaceDraft(id: string, draft: DraftContent | null): Promise<void>;
  discardConversationDraft(conversationId: string): void;
  /** What it returns tells whether the user has left that chat's field alone since. */
  watchComposer(conversationId: string): () => boolean;
  /** Writes the drafts without waiting for a pause. */
  saveComposerDraftNow(): Promise<void>;
  /** Reads the stored drafts, unless they have been read, and writes what could not be written before. */
  retryDraftStorage(): Promise<void>;

  /** A send that failed here has reached the server after all: its draft, if untouched, goes. */
  reconcileFailedSend(message: Message): void;
  /** Looks in the open window for what the drafts wait for: a reply target, an edited message, a failed send. */
  reconcileWithOpenWindow(): void;
  /** The message that this draft edits is gone. What was changed joins the chat's own draft; tells whether anything was. */
  endLostEdit(id: string): boolean;
  /** These messages (all of the chat, without ids) go: nothing may answer or edit them any more. */
  forgetMessages(conversationId: string, messageIds?: readonly string[]): void;
}

export function createComposerHandlers(app: AppRuntime): ComposerHandlers {
  const composer = app.slice(composerState);
  const field = app.resource(composerField);
  const store = () => app.resource(draftStore);
  const heldId = () => composer.get().composerDraftConversationId;
  const composerDraftSnapshot = () => store().shownDraft(heldId());

  /** Draws what the drafts hold now. A text that is loaded into the field costs the caret and what could be undone. */
  function show(conversationId: string, loadsText: boolean) {
    const held = composer.get();
    const drafts = store().draftsOf(conversationId);
    const draft = store().shownDraft(conversationId) ?? BLANK_DRAFT;
    const { editingMessageId, replyToMessageId, replyTarget, removedAttachmentIds } = draft;
    const edited = findOpenMessage(app, conversationId, editingMessageId);
    const kept = (edited?.attachments ?? []).filter(
      ({ id, mime_type }) => !mime_type.startsWith("audio/") && !removedAttachmentIds?.includes(id),
    );
    const unsaved = drafts.filter(({ mode, place }) => mode === "edit" && place === "aside");
    composer.set({
      ...aroundText(draft),
      composerDraftConversationId: conversationId,
      composerReplyTarget: findOpenMessage(app, conversationId, replyToMessageId) ?? replyTarget ?? null,
      composerEditingMessageId: editingMessageId,
      composerFiles: draft.attachments,
      composerExistingAttachments: keepListIfSame(held.composerExistingAttachments, kept),
      pendingForwardDraft: keepIfSame(held.pendingForwardDraft, pendingForward(drafts)),
      unsavedEditIds: keepListIfSame(
        held.unsavedEditIds,
        unsaved.map((edit) => edit.editingMessageId),
      ),
      composerSyncKey: held.composerSyncKey + Number(loadsText),
    });
  }

  function loadDraftIntoComposer(conversationId: string) {
    const leftId = heldId();
    for (const draft of conversationId === leftId ? [] : store().draftsOf(leftId)) {
      // Whoever comes back has forgotten such an edit, and would write the next message into that one.
      if (!draft.place && !isWorthKeeping(draft)) store().update(idOf(leftId, draft), null);
    }
    show(conversationId, true);
  }

  function update(id: string, draft: DraftContent | null) {
    const before = composerDraftSnapshot() ?? BLANK_DRAFT;
    store().update(id, draft);
    const now = composerDraftSnapshot() ?? BLANK_DRAFT;
    const isSameDraft = before.mode === now.mode && before.editingMessageId === now.editingMessageId;
    if (conversationOfDraft(id) === heldId()) show(heldId(), !isSameDraft || !sameSnapshot(before, now));
  }

  function replaceDraft(id: string, draft: DraftContent | null) {
    update(id, draft);
    return store().flush(id);
  }

  /** The draft in the field with these changes. */
  function changed(fields: Partial<DraftContent>): DraftContent {
    const next = { ...(composerDraftSnapshot() ?? BLANK_DRAFT), ...fields, failedRequestId: undefined };
    return draftOf(next, next.body.trim() ? { ...next, sticker: undefined } : { ...next, quotes: undefined });
  }

  function changeDraft(fields: Partial<DraftContent>) {
    const conversationId = writableConversationId(app);
    const draft = changed(fields);
    if (conversationId) update(idOf(conversationId, draft), draft);
  }

  /** A frame later, when the menu that asked for it has closed and given its focus back. */
  function focusComposer() {
    if (field.current) requestAnimationFrame(() => field.current?.focus());
  }

  function setDraftsAside(conversationId = heldId()) {
    for (const draft of store().draftsOf(conversationId)) {
      if (draft.mode === "compose" || draft.place) continue;
      void replaceDraft(idOf(conversationId, draft), isWorthKeeping(draft) ? { ...draft, place: "aside" } : null);
    }
  }

  function openDraft(id: string, fresh?: DraftContent) {
    const draft = store().getConversation(id) ?? fresh;
    if (!draft || draft === composerDraftSnapshot()) return;
    if (draft.mode === "edit") setDraftsAside(conversationOfDraft(id));
    void replaceDraft(id, { ...draft, place: undefined });
  }

  function isEditable(message: Message): boolean {
    return canEditMessage(message, findConversation(app, message.conversation_id), app.account?.userId ?? "");
  }

  function startMessageEdit(message: Message) {
    if (message.conversation_id !== writableConversationId(app) || !isEditable(message)) return;
    openDraft(draftId(message.conversation_id, "edit", message.id), editOf(message));
    focusComposer();
  }

  function reconcileFailedSend(message: Message) {
    const { conversation_id: conversationId, client_request_id: requestId } = message;
    if (!requestId || isUnsentMessage(message) || !isOwnMessage(message, app.account?.userId ?? "")) return;
    if (store().getConversation(conversationId)?.failedRequestId === requestId) void replaceDraft(conversationId, null);
    const forwardId = draftId(conversationId, "forward");
    const staged = store().getConversation(forwardId);
    const note = staged?.forward?.triedNote;
    if (staged?.forward && note?.requestId === requestId && note.body === staged.body) {
      const forward = { ...staged.forward, triedNote: undefined };
      void replaceDraft(forwardId, { ...staged, ...EMPTY_SNAPSHOT, forward });
    }
  }

  function endLostEdit(id: string): boolean {
    const edit = store().getConversation(id);
    const isChanged =
      edit !== null && !isUntouchedEdit(edit) && (edit.body.trim() !== "" || edit.attachments.length > 0);
    if (isChanged) {
      const conversationId = conversationOfDraft(id);
      const held = store().getConversation(conversationId);
      // Whoever has left the edit is typing something else, and the caret has to stay at the end of that.
      const isLeft = edit.place && held?.body;
      void replaceDraft(conversationId, isLeft ? joinDrafts(edit, held, held) : joinDrafts(held, edit));
    }
    void replaceDraft(id, null);
    return isChanged;
  }

  return {
    composerDraftSnapshot,
    loadDraftIntoComposer,
    changeDraft,
    focusComposer,
    startMessageEdit,
    openDraft,
    replaceDraft,
    reconcileFailedSend,
    endLostEdit,
    resetComposer: () => loadDraftIntoComposer(""),
    setDraftsAside: () => setDraftsAside(),
    setComposerText: (body, mentions = []) => changeDraft({ body, mentions }),
    clearReplyTarget: () => changeDraft({ replyToMessageId: "", replyTarget: undefined }),
    saveComposerDraftNow: () => store().flushAll(),

    applyComposerSnapshot(snapshot) {
      const conversationId = writableConversationId(app);
      if (!conversationId) return;
      const draft = changed(snapshot);
      store().update(idOf(conversationId, draft), draft);
      composer.set(aroundText(draft));
      app.resource(typingSignal).typed(conversationId);
    },

    setComposerFiles(files) {
      if (composerMode(app) !== "forward") changeDraft({ attachments: files.length > 0 ? files : NO_FILES });
    },

    selectReplyTarget(messageId, message) {
      const conversationId = writableConversationId(app);
      if (!conversationId) return;
      const given = message?.id === messageId && message.conversation_id === conversationId ? message : undefined;
      const replyTarget = findOpenMessage(app, conversationId, messageId) ?? given;
      setDraftsAside();
      changeDraft({ replyToMessageId: replyTarget?.id ?? "", replyTarget });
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

    cancelMessageEdit() {
      const edit = composerDraftSnapshot();
      if (edit?.mode !== "edit") return;
      void replaceDraft(idOf(heldId(), edit), null);
      focusComposer();
    },

    discardConversationDraft(conversationId) {
      for (const draft of store().draftsOf(conversationId)) void replaceDraft(idOf(conversationId, draft), null);
    },

    watchComposer(conversationId) {
      const drafts = store();
      const revision = drafts.draftRevision(conversationId);
      return () => drafts === store() && drafts.draftRevision(conversationId) === revision && !!currentSession(app);
    },

    async retryDraftStorage() {
      await store().retry();
      app.do.drafts.reconcileWithOpenWindow();
    },

    reconcileWithOpenWindow() {
      const { conversationId, messages } = app.slice(openConversation).get().openWindow;
      if (conversationId !== heldId()) return;
      const staged = store().getConversation(draftId(conversationId, "forward"));
      if (store().getConversation(conversationId)?.failedRequestId || staged?.forward?.triedNote)
        messages.forEach(reconcileFailedSend);
      for (const edit of store().draftsOf(conversationId)) {
        const message = findOpenMessage(app, conversationId, edit.editingMessageId);
        if (!message || edit.place === "sending") continue;
        const hasFiles = edit.attachments.length > 0 || Boolean(edit.removedAttachmentIds?.length);
        const isSaved = edit.place === "aside" && message.body === edit.body && !hasFiles;
        // Its Enter would bring the old text back over what was saved elsewhere meanwhile. It stays open, for whoever is
        // about to type there.
        const isOutdated = isUntouchedEdit(edit) && editOf(message).body !== edit.body;
        if (isSaved || isOutdated) void replaceDraft(idOf(conversationId, edit), isSaved ? null : editOf(message));
      }
      show(conversationId, false);
    },

    forgetMessages(conversationId, messageIds) {
      const isGone = (id: string) => id !== "" && (messageIds?.includes(id) ?? true);
      const lost = store()
        .draftsOf(conversationId)
        .filter(({ editingMessageId }) => isGone(editingMessageId));
      const isKept = lost.map((edit) => endLostEdit(idOf(conversationId, edit))).includes(true);
      if (isKept && conversationId === heldId())
        app.do.status.setNotice("Сообщение удалено. Ваш текст остался в поле ввода.");
      const draft = store().getConversation(conversationId);
      if (draft && isGone(draft.replyToMessageId))
        void replaceDraft(conversationId, { ...draft, replyToMessageId: "", replyTarget: undefined });
    },
  };
}

function idOf(conversationId: string, { mode, editingMessageId }: DraftContent): string {
  return draftId(conversationId, mode, editingMessageId);
}

/** All that typing can change around the field. */
function aroundText({ body, mentions, sticker }: DraftContent) {
  return {
    composerHasText: body.trim() !== "",
    composerHasMentions: mentions.length > 0,
    composerSticker: sticker ?? null,
  };
}

function pendingForward(drafts: readonly ComposerDraft[]): PendingForwardDraft | null {
  const { forward, place } = drafts.find(({ mode }) => mode === "forward") ?? {};
  if (!forward) return null;
  const messages = forward.queue.map(({ message }) => message);
  return { messages, sending: place === "sending", error: forward.error ?? "", isBehind: place !== undefined };
}
