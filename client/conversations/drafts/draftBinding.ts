import { EMPTY_SNAPSHOT } from "../../core/messageText/composerSnapshot.ts";
import { isOwnMessage, isUnsentMessage, type Message } from "../../records/message.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";
import { currentSession } from "../../session/sessionState.ts";
import { canSendInConversation } from "../display/conversationTexts.ts";
import { openConversation } from "../history/openConversation.ts";
import { findConversation } from "../list/conversationList.ts";
import { type DraftContent, draftOf, draftOfMessage, draftsEqual } from "./composerDraft.ts";
import { composerContent, composerState } from "./composerState.ts";
import { draftStore } from "./draftStore.ts";

/** What a send or an edit has taken out of the composer. */
export interface TakenDraft {
  /** Gives it back after a failure, unless the user has written in that chat since. */
  restore(draft: DraftContent | null, clientRequestId?: string): void;
}

/** Keeps the composer and the open chat's draft the same. */
export interface DraftBinding {
  loadDraftIntoComposer(conversationId: string): void;
  /** Empties the composer and leaves the drafts alone. */
  resetComposer(conversationId?: string): void;
  /** Null when the composer holds nothing worth keeping. */
  composerDraftSnapshot(): DraftContent | null;
  /** Records what the composer holds as its chat's draft. */
  markComposerChanged(): void;
  /** Writes the draft that the composer holds without waiting for a pause. */
  saveComposerDraftNow(): Promise<void>;
  /** Empties the composer and removes its draft. */
  takeComposerDraft(): TakenDraft;
  /** A send that failed here has reached the server after all: its text, if untouched, leaves the composer. */
  reconcileFailedSend(message: Message): void;
  /** Looks in the open window for what the draft waits for: its reply target, or the arrival of its failed send. */
  reconcileWithOpenWindow(): void;
  /** These messages (all of the chat, without ids) are gone: nothing may answer or edit them any more. */
  forgetMessages(conversationId: string, messageIds?: readonly string[]): void;
  discardConversationDraft(conversationId: string): void;
  /** Reads the stored drafts and writes what could not be written before. */
  retryDraftStorage(): Promise<void>;
}

interface ChatBookkeeping {
  /** Raised by every change, so that a late answer can tell whether the user has written since. */
  revision: number;
  /** The failed send whose text the draft is, as long as it is untouched. */
  failedRequestId: string;
  /** Spares waiting for the history when the user comes back to the chat. */
  replyTarget: Message | null;
}

const bookkeeping = defineResource("draftBookkeeping", "account", () => new Map<string, ChatBookkeeping>());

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

/** The failed message in the open window that says exactly what the draft says. */
export function findFailedCopy(app: AppRuntime, conversationId: string, draft: DraftContent): Message | undefined {
  const { openWindow } = app.slice(openConversation).get();
  if (openWindow.conversationId !== conversationId) return undefined;
  return openWindow.messages.findLast(
    (message) =>
      message.delivery_status === "failed" && message.client_request_id && draftsEqual(draftOfMessage(message), draft),
  );
}

export function createDraftBinding(app: AppRuntime): DraftBinding {
  const composer = app.slice(composerState);
  const store = () => app.resource(draftStore);
  const heldId = () => composer.get().composerDraftConversationId;

  function booksOf(conversationId: string): ChatBookkeeping {
    const all = app.resource(bookkeeping);
    const books = all.get(conversationId) ?? { revision: 0, failedRequestId: "", replyTarget: null };
    all.set(conversationId, books);
    return books;
  }

  function composerDraftSnapshot(): DraftContent | null {
    const { snapshot, composerReplyToIdLatest } = app.resource(composerContent);
    return draftOf(snapshot, composerReplyToIdLatest, composer.get().composerEditingMessageId);
  }

  function findReplyTarget(conversationId: string, messageId: string): Message | null {
    const remembered = app.resource(bookkeeping).get(conversationId)?.replyTarget;
    return findOpenMessage(app, conversationId, messageId) ?? (remembered?.id === messageId ? remembered : null);
  }

  function fillComposer(conversationId: string, draft: DraftContent | null) {
    const content = app.resource(composerContent);
    content.snapshot = draft ? { body: draft.body, mentions: draft.mentions } : EMPTY_SNAPSHOT;
    content.composerReplyToIdLatest = draft?.replyToMessageId ?? "";
    content.quoteSources = [];
    composer.set(({ composerSyncKey }) => ({
      composerDraftConversationId: conversationId,
      composerReplyTarget: findReplyTarget(conversationId, content.composerReplyToIdLatest),
      composerEditingMessageId: draft?.editingMessageId ?? "",
      composerHasText: content.snapshot.body.trim() !== "",
      composerSyncKey: composerSyncKey + 1,
    }));
  }

  function storeConversationDraft(conversationId: string, draft: DraftContent | null) {
    const books = booksOf(conversationId);
    books.revision += 1;
    books.failedRequestId = "";
    store().update(conversationId, draft);
  }

  /** A change that does not come from typing: the composer follows it, and it is written at once. */
  function replaceDraft(conversationId: string, draft: DraftContent | null) {
    storeConversationDraft(conversationId, draft);
    if (heldId() === conversationId) fillComposer(conversationId, draft);
    void store().flush(conversationId);
  }

  function reconcileFailedSend(message: Message) {
    const failedRequestId = app.resource(bookkeeping).get(message.conversation_id)?.failedRequestId;
    if (!failedRequestId || failedRequestId !== message.client_request_id || isUnsentMessage(message)) return;
    if (isOwnMessage(message, app.account?.userId ?? "")) replaceDraft(message.conversation_id, null);
  }

  function reconcileWithOpenWindow() {
    const { conversationId, messages } = app.slice(openConversation).get().openWindow;
    const draft = conversationId === heldId() && store().getConversation(conversationId);
    if (!draft) return;
    const composerReplyTarget = findOpenMessage(app, conversationId, draft.replyToMessageId);
    if (composerReplyTarget) composer.set({ composerReplyTarget });

    // After a restart only the failed copy in the thread still tells where the draft came from.
    const books = booksOf(conversationId);
    books.failedRequestId ||= findFailedCopy(app, conversationId, draft)?.client_request_id ?? "";
    if (books.failedRequestId) messages.forEach(reconcileFailedSend);
  }

  return {
    composerDraftSnapshot,
    reconcileFailedSend,
    reconcileWithOpenWindow,
    loadDraftIntoComposer: (conversationId) => fillComposer(conversationId, store().getConversation(conversationId)),
    resetComposer: (conversationId = "") => fillComposer(conversationId, null),
    saveComposerDraftNow: () => store().flush(heldId()),
    discardConversationDraft: (conversationId) => replaceDraft(conversationId, null),

    markComposerChanged() {
      const conversationId = writableConversationId(app);
      if (!conversationId) return;
      booksOf(conversationId).replyTarget = composer.get().composerReplyTarget;
      storeConversationDraft(conversationId, composerDraftSnapshot());
    },

    takeComposerDraft() {
      const conversationId = heldId();
      const books = booksOf(conversationId);
      books.replyTarget = composer.get().composerReplyTarget;
      replaceDraft(conversationId, null);
      const { revision } = books;
      return {
        restore(draft, clientRequestId = "") {
          if (books !== booksOf(conversationId) || books.revision !== revision || !currentSession(app)) return;
          replaceDraft(conversationId, draft);
          books.failedRequestId = clientRequestId;
        },
      };
    },

    forgetMessages(conversationId, messageIds) {
      const isGone = (id = "") => id !== "" && (messageIds?.includes(id) ?? true);
      const isHeld = heldId() === conversationId;
      const draft = store().getConversation(conversationId);
      if (isGone(isHeld ? composer.get().composerEditingMessageId : draft?.editingMessageId)) {
        return replaceDraft(conversationId, null);
      }
      if (!draft || !isGone(draft.replyToMessageId)) return;
      // Not through a reload of the composer: the user may be in the middle of a word.
      if (isHeld) {
        app.resource(composerContent).composerReplyToIdLatest = "";
        composer.set({ composerReplyTarget: null });
      }
      storeConversationDraft(conversationId, draftOf(draft, ""));
    },

    async retryDraftStorage() {
      const drafts = store();
      await drafts.retry();
      // A chat that was opened before its stored draft had been read.
      const draft = drafts === store() && drafts.getConversation(heldId());
      if (!draft || composerDraftSnapshot()) return;
      fillComposer(heldId(), draft);
      reconcileWithOpenWindow();
    },
  };
}
