import { defineSlice } from "../../runtime/slice.ts";

export const RESTING_COMPOSER = {
  /** The id of the button whose menu or popover is open. */
  openPanel: "",
  /** From the press on the microphone, so also while the permission is being asked for. */
  isRecording: false,
  isMediaComposerOpen: false,
  isPollComposerOpen: false,
  /** The text that the AI editor was last opened for. It keeps its work on that text while it is closed. */
  aiSource: null as string | null,
  isAiOpen: false,
  /** Why files were not attached, or a recording did not start. */
  composerProblem: "",
};

/** What is open at the writing end of the thread. None of it is part of the draft, or outlives the visit to a chat. */
export const composerView = defineSlice("composerView", "account", () => ({
  ...RESTING_COMPOSER,
  /** A photo of the draft cannot be rendered, so the draft cannot go as it is. */
  hasUnreadablePhoto: false,
  /** What a bot's keyboard or question asks the user to write. */
  botPlaceholder: "",
}));
