import { EMPTY_SNAPSHOT } from "../../core/messageText/composerSnapshot.ts";
import type { Message } from "../../records/message.ts";
import { defineResource } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import type { QuoteReference } from "../sending/replyLinks.ts";

/** What stands around the composer's text. The text itself is in no slice, so that typing redraws nothing else. */
export const composerState = defineSlice("composerState", "account", () => ({
  /** The chat whose draft the composer holds; it never writes a draft for another. */
  composerDraftConversationId: "",
  composerReplyTarget: null as Message | null,
  composerEditingMessageId: "",
  composerHasText: false,
  /** Raised when the editor has to take its content anew: a draft was loaded, a message sent or put back. */
  composerSyncKey: 0,
  draftStorageError: "",
}));

/** The part of the composer that changes with every key, or that nobody draws. */
export const composerContent = defineResource("composerContent", "account", () => ({
  snapshot: EMPTY_SNAPSHOT,
  /** Known before the reply target is, when the draft answers a message that has not been loaded yet. */
  composerReplyToIdLatest: "",
  quoteSources: [] as QuoteReference[],
}));

export interface ComposerFieldHandle {
  focus(mode?: "preserve" | "end"): void;
  appendQuote(text: string): void;
}

/** The field on screen, if there is one. */
export const composerField = defineResource("composerField", "device", () => ({
  current: null as ComposerFieldHandle | null,
}));
