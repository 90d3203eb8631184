import type { KeyboardEvent } from "react";
import { composerField } from "../conversations/drafts/composerState.ts";
import { useApp } from "../runtime/context.ts";

const TAKES_LETTERS = "input, textarea, select, [contenteditable], [popover], dialog";

/** For keys: whoever has pressed something here and writes on means the composer, which then gets this very letter. */
export function useWritingOn() {
  const app = useApp();
  return ({ key, ctrlKey, metaKey, altKey, target }: KeyboardEvent) => {
    const isLetter = /^\S$/.test(key) && !(ctrlKey || metaKey || altKey);
    if (isLetter && !(target as Element).closest(TAKES_LETTERS)) app.resource(composerField).current?.focus();
  };
}
