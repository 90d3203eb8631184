import { type ComposerSnapshot, EMPTY_SNAPSHOT } from "../../core/messageText/composerSnapshot.ts";
import type { Attachment, Message, Sticker } from "../../records/message.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { currentSession } from "../../session/sessionState.ts";
import { canSendInConversation } from "../display/conversationTexts.ts";
import { openConversation } from "../history/openConversation.ts";
import { findConversation } from "../list/conversationList.ts";
import { type ComposerMode, NO_FILES } from "./composerDraft.ts";

export interface PendingForwardDraft {
  /** Those still to go. */
  readonly messages: readonly Message[];
  readonly sending: boolean;
  /** What stopped the last attempt. */
  readonly error: string;
  /** It has left the field to the draft under it. */
  readonly isBehind: boolean;
}

/**
 * What the views draw of the open chat's drafts, set by `composerHandlers.ts` alone. The text is not in it, so that
 * typing redraws nothing but the field.
 */
export const composerState = defineSlice("composerState", "account", () => ({
  /** The chat whose draft the composer holds; it never writes a draft for another. */
  composerDraftConversationId: "",
  composerReplyTarget: null as Message | null,
  composerEditingMessageId: "",
  composerHasText: false,
  composerHasMentions: false,
  composerFiles: NO_FILES,
  /** What the edited message keeps of its attachments. */
  composerExistingAttachments: [] as readonly Attachment[],
  composerSticker: null as Sticker | null,
  /** Unless it is behind, the text is its note. */
  pendingForwardDraft: null as PendingForwardDraft | null,
  /** Messages of this chat with an edit that is neither saved nor in the field. */
  unsavedEditIds: [] as readonly string[],
  /** Raised when the field has to take another text. */
  composerSyncKey: 0,
  draftStorageError: "",
  draftStorageWarning: "",
}));

/** An empty text takes the warning away. */
export function warnOfStorage(app: AppRuntime, draftStorageWarning: string): void {
  app.slice(composerState).set({ draftStorageWarning });
}

export interface ComposerFieldHandle {
  focus(mode?: "preserve" | "end"): void;
  appendQuote(text: string): void;
  /** At the caret. */
  insertText(text: string): void;
  /** One step that can be undone, reported like typing. */
  replaceContent(snapshot: ComposerSnapshot): void;
}

/** The field on screen, if there is one. */
export const composerField = defineResource("composerField", "device", () => {
  const field = {
    current: null as ComposerFieldHandle | null,
    take: (handle: ComposerFieldHandle | null) => void (field.current = handle),
  };
  return field;
});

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

/** As last typed. */
export function composerText(app: AppRuntime): ComposerSnapshot {
  return app.do.drafts.composerDraftSnapshot() ?? EMPTY_SNAPSHOT;
}
