import { EMPTY_SNAPSHOT } from "../../core/messageText/composerSnapshot.ts";
import { isOwnMessage, isUnsentMessage, type Message } from "../../records/message.ts";
import { keepListIfSame } from "../../records/sameRecord.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";
import { currentSession } from "../../session/sessionState.ts";
import { canSendInConversation } from "../display/conversationTexts.ts";
import { openConversation } from "../history/openConversation.ts";
import { threadCache } from "../history/threadCache.ts";
import { findConversation } from "../list/conversationList.ts";
import {
  type ComposerMode,
  conversationOfDraft,
  correctionId,
  DRAFT_MODES,
  type DraftContent,
  draftId,
  draftOf,
  draftsEqual,
  editOf,
  isUntouchedEdit,
  NO_FILES,
} from "./composerDraft.ts";
import { composerContent, composerState, type PendingForwardDraft } from "./composerState.ts";
import { draftStore } from "./draftStore.ts";

/** Keeps the composer and the open chat's drafts the same. */
export interface DraftBinding {
  loadDraftIntoComposer(conversationId: string): void;
  /** Empties the composer and leaves the drafts alone. */
  resetComposer(): void;
  /** Null when the composer holds nothing worth keeping. */
  composerDraftSnapshot(): DraftContent | null;
  /** Records what the composer holds as its chat's draft. */
  markComposerChanged(): void;
  /** Writes the drafts without waiting for a pause. */
  saveComposerDraftNow(): Promise<void>;
  /** A change that does not come from typing: the composer follows it, and it is written at once. */
  replaceDraft(id: string, draft: DraftContent | null): Promise<void>;
  /** What it returns tells whether the user has left that chat's composer alone since. */
  watchComposer(conversationId: string): () => boolean;
  /** A send that failed here has reached the server after all: its draft, if untouched, goes. */
  reconcileFailedSend(message: Message): void;
  /** Looks in the open window for what the drafts wait for: a reply target, an edited message, a failed send. */
  reconcileWithOpenWindow(): void;
  /**
   * These messages (all of the chat, without ids) go: nothing may answer or edit them any more. Call it while they are
   * still there: what an edit has changed in them becomes an ordinary draft.
   */
  forgetMessages(conversationId: string, messageIds?: readonly string[]): void;
  discardConversationDraft(conversationId: string): void;
  /** Reads the stored drafts, unless they have been read, and writes what could not be written before. */
  retryDraftStorage(): Promise<void>;
}

interface ChatBookkeeping {
  /** Raised by every change, so that a late answer can tell whether the user has written since. */
  revision: number;
  /** Spares waiting for the history when the user comes back to the chat. */
  replyTarget: Message | null;
  forwarding: Omit<PendingForwardDraft, "messages">;
  /** A further Enter is still meant for the forward that is on its way, and hears that. */
  claimsEnter?: () => boolean;
  /** The corrections that are on their way to the server. */
  saving: WeakSet<DraftContent>;
}

const bookkeeping = defineResource("draftBookkeeping", "account", () => new Map<string, ChatBookkeeping>());

export function booksOf(app: AppRuntime, conversationId: string): ChatBookkeeping {
  const all = app.resource(bookkeeping);
  const books = all.get(conversationId) ?? {
    revision: 0,
    replyTarget: null,
    forwarding: { sending: false, error: "", isBehind: false },
    saving: new WeakSet(),
  };
  all.set(conversationId, books);
  return books;
}

/** Without those that are on their way to the server. */
export function unsavedCorrections(app: AppRuntime, conversationId: string): DraftContent[] {
  const { saving } = booksOf(app, conversationId);
  const corrections = app.resource(draftStore).draftsUnder(correctionId(conversationId, ""));
  return corrections.filter((draft) => !saving.has(draft));
}

export function findOpenMessage(app: AppRuntime, conversationId: string, messageId: string): Message | null {
  const { openWindow } = app.slice(openConversation).get();
  if (!messageId || openWindow.conversationId !== conversationId) return null;
  return openWindow.messages.findLast(({ id }) => id === messageId) ?? null;
}

/** The open chat, provided that it takes messages and the composer holds its draft; else empty. */
export function writableConversationId(app: AppRuntime): string {
  const id = app.slice(openConversation).get().activeConversationId;
  const isBound = id !== "" && id === app.slice(composerState).get().composerDraftConversationId;
  return isBound && currentSession(app) && canSendInConversation(findConversation(app, id)) ? id : "";
}

export function composerMode(app: AppRuntime): ComposerMode {
  const { pendingForwardDraft, composerEditingMessageId } = app.slice(composerState).get();
  if (pendingForwardDraft?.isBehind === false) return "forward";
  return composerEditingMessageId ? "edit" : "compose";
}

export function createDraftBinding(app: AppRuntime): DraftBinding {
  const composer = app.slice(composerState);
  const store = () => app.resource(draftStore);
  const heldId = () => composer.get().composerDraftConversationId;
  const heldEdit = () => store().getConversation(draftId(heldId(), "edit"));
  const heldForward = () => store().getConversation(draftId(heldId(), "forward"))?.forward;

  function composerDraftSnapshot(): DraftContent | null {
    const { snapshot, composerReplyToIdLatest, removedAttachmentIds, editedBody } = app.resource(composerContent);
    const { composerEditingMessageId, composerFiles, composerSticker, composerExistingAttachments } = composer.get();
    const mode = composerMode(app);
    return draftOf(snapshot, {
      mode,
      replyToMessageId: composerReplyToIdLatest,
      editingMessageId: composerEditingMessageId,
      editedBody,
      attachments: composerFiles,
      sticker: composerSticker ?? undefined,
      // Present, if empty, for a message with attachments: there an emptied caption is an edit worth keeping.
      removedAttachmentIds:
        composerExistingAttachments.length + removedAttachmentIds.length > 0 ? removedAttachmentIds : undefined,
      forward: mode === "forward" ? heldForward() : undefined,
    });
  }

  function findReplyTarget(conversationId: string, messageId: string): Message | null {
    const remembered = booksOf(app, conversationId).replyTarget;
    return findOpenMessage(app, conversationId, messageId) ?? (remembered?.id === messageId ? remembered : null);
  }

  const shownModes = (conversationId: string) =>
    DRAFT_MODES.slice(0, booksOf(app, conversationId).forwarding.isBehind ? -1 : undefined);
  const shownDraft = (conversationId: string) => store().shownDraft(conversationId, shownModes(conversationId));

  /** What follows from the drafts and the open window, and can change without disturbing the typing. */
  function showSurroundings() {
    const held = composer.get();
    const { removedAttachmentIds } = app.resource(composerContent);
    const edited = findOpenMessage(app, heldId(), held.composerEditingMessageId);
    const kept = (edited?.attachments ?? []).filter(
      ({ id, mime_type }) => !mime_type.startsWith("audio/") && !removedAttachmentIds.includes(id),
    );
    const messages = heldForward()?.queue.map(({ message }) => message);
    composer.set({
      pendingForwardDraft: messages ? { messages, ...booksOf(app, heldId()).forwarding } : null,
      composerExistingAttachments: keepListIfSame(held.composerExistingAttachments, kept),
      unsavedEditIds: keepListIfSame(
        held.unsavedEditIds,
        unsavedCorrections(app, heldId()).map((draft) => draft.editingMessageId),
      ),
    });
  }

  function fillComposer(conversationId: string, draft: DraftContent | null) {
    const content = app.resource(composerContent);
    const edit = heldEdit();
    // Whoever comes back has forgotten it, and would write the next message into that one.
    if (conversationId !== heldId() && edit && isUntouchedEdit(edit)) store().update(draftId(heldId(), "edit"), null);
    content.snapshot = draft ? { body: draft.body, mentions: draft.mentions } : EMPTY_SNAPSHOT;
    content.composerReplyToIdLatest = draft?.replyToMessageId ?? "";
    content.removedAttachmentIds = draft?.removedAttachmentIds ?? [];
    content.editedBody = draft?.editedBody;
    content.quotes = null;
    composer.set(({ composerSyncKey }) => ({
      composerDraftConversationId: conversationId,
      composerReplyTarget: findReplyTarget(conversationId, content.composerReplyToIdLatest),
      composerEditingMessageId: draft?.editingMessageId ?? "",
      composerFiles: draft?.attachments ?? NO_FILES,
      composerSticker: draft?.sticker ?? null,
      composerHasText: content.snapshot.body.trim() !== "",
      composerHasMentions: content.snapshot.mentions.length > 0,
      composerSyncKey: composerSyncKey + 1,
    }));
    showSurroundings();
  }

  function loadDraftIntoComposer(conversationId: string) {
    fillComposer(conversationId, shownDraft(conversationId));
  }

  function markComposerChanged() {
    const conversationId = writableConversationId(app);
    if (!conversationId) return;
    const books = booksOf(app, conversationId);
    books.revision += 1;
    books.replyTarget = composer.get().composerReplyTarget ?? books.replyTarget;
    store().update(draftId(conversationId, composerMode(app)), composerDraftSnapshot());
  }

  function replaceDraft(id: string, draft: DraftContent | null) {
    const conversationId = conversationOfDraft(id);
    const books = booksOf(app, conversationId);
    const modes = shownModes(conversationId);
    const layer = modes.findIndex((mode) => draftId(conversationId, mode) === id);
    if (layer >= 0) books.revision += 1;
    store().update(id, draft);
    if (heldId() === conversationId) {
      if (layer >= modes.indexOf(composerMode(app))) loadDraftIntoComposer(conversationId);
      else showSurroundings();
    }
    return store().flush(id);
  }

  function reconcileFailedSend(message: Message) {
    const { conversation_id: conversationId, client_request_id: requestId } = message;
    if (!requestId || isUnsentMessage(message) || !isOwnMessage(message, app.account?.userId ?? "")) return;
    if (store().getConversation(conversationId)?.failedRequestId === requestId) void replaceDraft(conversationId, null);
    const forwardId = draftId(conversationId, "forward");
    const staged = store().getConversation(forwardId);
    const note = staged?.forward?.triedNote;
    if (staged?.forward && note?.requestId === requestId && note.body === staged.body)
      void replaceDraft(forwardId, { ...staged, ...EMPTY_SNAPSHOT, forward: { queue: staged.forward.queue } });
  }

  function reconcileWithOpenWindow() {
    const { conversationId, messages } = app.slice(openConversation).get().openWindow;
    if (conversationId !== heldId()) return;
    const replyId = app.resource(composerContent).composerReplyToIdLatest;
    const composerReplyTarget = findOpenMessage(app, conversationId, replyId);
    if (composerReplyTarget) composer.set({ composerReplyTarget });
    const staged = store().getConversation(draftId(conversationId, "forward"));
    if (store().getConversation(conversationId)?.failedRequestId || staged?.forward?.triedNote)
      messages.forEach(reconcileFailedSend);
    for (const { editingMessageId, body, attachments, removedAttachmentIds = [] } of unsavedCorrections(
      app,
      heldId(),
    )) {
      // Only its answer was lost.
      const isSaved = findOpenMessage(app, conversationId, editingMessageId)?.body === body;
      if (isSaved && attachments.length + removedAttachmentIds.length === 0) {
        void replaceDraft(correctionId(conversationId, editingMessageId), null);
      }
    }
    const edit = heldEdit();
    const edited = edit && findOpenMessage(app, conversationId, edit.editingMessageId);
    if (edited && isUntouchedEdit(edit)) {
      const renewed = editOf(edited);
      // Its Enter would bring the old text back over what was saved elsewhere meanwhile. It stays open, for whoever is
      // about to type there.
      if (renewed?.body !== edit.body) void replaceDraft(draftId(conversationId, "edit"), renewed);
    }
    showSurroundings();
  }

  return {
    composerDraftSnapshot,
    loadDraftIntoComposer,
    markComposerChanged,
    replaceDraft,
    reconcileFailedSend,
    reconcileWithOpenWindow,
    resetComposer: () => fillComposer("", null),
    saveComposerDraftNow: () => store().flushAll(),

    discardConversationDraft(conversationId) {
      for (const id of store().idsOf(conversationId)) void replaceDraft(id, null);
    },

    watchComposer(conversationId) {
      const books = booksOf(app, conversationId);
      const { revision } = books;
      return () => books === booksOf(app, conversationId) && books.revision === revision && !!currentSession(app);
    },

    forgetMessages(conversationId, messageIds) {
      const isGone = (id = "") => id !== "" && (messageIds?.includes(id) ?? true);
      const isHeld = heldId() === conversationId;
      const cached = app.resource(threadCache).get(conversationId)?.messages;
      for (const id of store().idsOf(conversationId)) {
        const editedId = store().getConversation(id)?.editingMessageId;
        if (!editedId || !isGone(editedId)) continue;
        const original = findOpenMessage(app, conversationId, editedId) ?? cached?.find((one) => one.id === editedId);
        void app.do.lostEdits.endLostEdit(id, original);
      }
      // An emptied edit has no draft.
      const isEmptied = isHeld && !composerDraftSnapshot();
      if (isEmptied && isGone(composer.get().composerEditingMessageId)) loadDraftIntoComposer(conversationId);
      const draft = store().getConversation(conversationId);
      if (!draft || !isGone(draft.replyToMessageId)) return;
      // Not through a reload of the composer: the user may be in the middle of a word.
      if (isHeld) {
        app.resource(composerContent).composerReplyToIdLatest = "";
        composer.set({ composerReplyTarget: null });
      }
      store().update(conversationId, draftOf(draft, { ...draft, replyToMessageId: "" }));
    },

    async retryDraftStorage() {
      const drafts = store();
      await drafts.retry();
      if (drafts !== store()) return;
      // A chat that was opened before its stored draft had been read.
      if (!draftsEqual(shownDraft(heldId()), composerDraftSnapshot())) loadDraftIntoComposer(heldId());
      reconcileWithOpenWindow();
    },
  };
}
