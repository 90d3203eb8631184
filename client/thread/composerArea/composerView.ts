import type { WritingSource } from "../../composer/ai/writing/keptWriting.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";

export const RESTING_COMPOSER = {
  /** The id of the button whose menu or popover is open. */
  openPanel: "",
  isMediaComposerOpen: false,
  isPollComposerOpen: false,
  /** Why files were not attached, or a recording did not start. */
  composerProblem: "",
};

/** What is open at the writing end of the thread. None of it is part of the draft, and little outlives the visit. */
export const composerView = defineSlice("composerView", "account", () => ({
  ...RESTING_COMPOSER,
  /** Where the AI editor is open, and for what text. It is there again when the user comes back. */
  ai: null as WritingSource | null,
  /** The AI editor makes a post of the field's text, and those notes must not go out in its place. */
  isMakingPost: false,
  /** A photo of the draft cannot be read, so the draft cannot go as it is. */
  needsReview: false,
  /** What a bot's keyboard or question asks the user to write. */
  botPlaceholder: "",
}));

/** Takes the id of a button; without one, what is open closes. */
export function openComposerPanel(app: AppRuntime, openPanel: string): void {
  app.slice(composerView).set({ openPanel });
}

export function setBotPlaceholder(app: AppRuntime, botPlaceholder: string): void {
  app.slice(composerView).set({ botPlaceholder });
}
