import { type ComposerSnapshot, EMPTY_SNAPSHOT } from "../../core/messageText/composerSnapshot.ts";
import type { Attachment, Message, Sticker } from "../../records/message.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import type { Quotes } from "../sending/insertQuote.ts";
import { NO_FILES } from "./composerDraft.ts";

export interface PendingForwardDraft {
  /** Those still to go. */
  readonly messages: readonly Message[];
  readonly sending: boolean;
  /** What stopped the last attempt. */
  readonly error: string;
  /**
   * It has left the field to the draft under it: while it is sent, for an answer, and after a failure if one has
   * written there.
   */
  readonly isBehind: boolean;
}

/** What stands around the composer's text. The text itself is in no slice, so that typing redraws nothing else. */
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
  /** Messages of this chat with a correction that is neither saved nor in the composer. */
  unsavedEditIds: [] as readonly string[],
  /** Raised when the editor has to take its content anew: a draft was loaded, a message sent or put back. */
  composerSyncKey: 0,
  draftStorageError: "",
  draftStorageWarning: "",
}));

/** An empty text takes the warning away. */
export function warnOfStorage(app: AppRuntime, draftStorageWarning: string): void {
  app.slice(composerState).set({ draftStorageWarning });
}

/** The part of the composer that changes with every key, or that nobody draws. */
export const composerContent = defineResource("composerContent", "account", () => ({
  snapshot: EMPTY_SNAPSHOT,
  /** For the rare view that follows the text key by key. A load shows in `composerSyncKey` instead. */
  watchers: new Set<() => void>(),
  /** Known before the reply target is, when the draft answers a message that has not been loaded yet. */
  composerReplyToIdLatest: "",
  removedAttachmentIds: [] as readonly string[],
  /** The text of the edited message, as far as this edit knows it. */
  editedBody: undefined as string | undefined,
  quotes: null as Quotes | null,
}));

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
