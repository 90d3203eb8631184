import type { KeyboardEvent } from "react";
import { composerField } from "../conversations/drafts/composerState.ts";
import { useApp } from "../runtime/context.ts";

const TAKES_LETTERS = "input, textarea, select, [contenteditable], [popover], dialog";

/** For keys: whoever has pressed something here and writes on or pastes means the composer, which then gets the key. */
export function useWritingOn() {
  const app = useApp();
  return ({ key, code, ctrlKey, metaKey, altKey, target }: KeyboardEvent) => {
    const writes = ctrlKey || metaKey || altKey ? code === "KeyV" && !altKey : /^\S$/.test(key);
    if (writes && !(target as Element).closest(TAKES_LETTERS)) app.resource(composerField).current?.focus();
  };
}
