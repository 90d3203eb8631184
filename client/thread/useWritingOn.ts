import type { KeyboardEvent, MouseEvent } from "react";
import { composerField } from "../conversations/drafts/composerState.ts";
import { openConversation } from "../conversations/history/openConversation.ts";
import { useApp } from "../runtime/context.ts";

const TAKES_LETTERS = "input, textarea, select, [contenteditable], [popover], dialog";

/** For keys: whoever has pressed something here and writes on or pastes means the composer, which then gets the key. */
export function useWritingOn() {
  const app = useApp();
  return ({ key, code, ctrlKey, metaKey, altKey, target, defaultPrevented }: KeyboardEvent) => {
    const awaitsOther = app.slice(openConversation).get().awaitedOpening !== null;
    if (defaultPrevented || altKey || awaitsOther || (target as Element).closest(TAKES_LETTERS)) return;
    // A space scrolls or presses.
    const isMeant = ctrlKey || metaKey ? code === "KeyV" : /^\S$/.test(key);
    if (isMeant) app.resource(composerField).current?.focus();
  };
}

/** For presses: a button around the composer leaves the caret there, so that also a space is written on. */
export function keepCaret(event: MouseEvent) {
  const { currentTarget, target } = event;
  const isButton = currentTarget.contains(target as Element) && (target as Element).closest("button");
  if (isButton && document.activeElement?.closest(".composerField, .popover")) event.preventDefault();
}
