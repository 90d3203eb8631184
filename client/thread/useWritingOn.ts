import { useRef, type KeyboardEvent, type MouseEvent } from "react";
import { composerField } from "../conversations/drafts/composerState.ts";
import { openConversation } from "../conversations/history/openConversation.ts";
import { useApp } from "../runtime/context.ts";

const TAKES_LETTERS = "input, textarea, select, [contenteditable], [popover], dialog";
const WRITING_PAUSE_MS = 1000;

/** For keys: whoever has pressed something here and writes on or pastes means the composer, which then gets the key. */
export function useWritingOn() {
  const app = useApp();
  const spaceAt = useRef(-Infinity);
  return ({ key, code, ctrlKey, metaKey, altKey, target, timeStamp, defaultPrevented }: KeyboardEvent) => {
    const awaitsOther = app.slice(openConversation).get().awaitedOpening !== null;
    if (defaultPrevented || altKey || awaitsOther || (target as Element).closest(TAKES_LETTERS)) return;
    const field = app.resource(composerField).current;
    if (ctrlKey || metaKey) return void (code === "KeyV" && field?.focus());
    const hasSpace = timeStamp - spaceAt.current < WRITING_PAUSE_MS;
    spaceAt.current = key === " " ? timeStamp : -Infinity;
    if (!/^\S$/.test(key)) return;
    field?.focus();
    // A space alone scrolls or presses. With a word after it, it was meant for the text, too.
    if (hasSpace) field?.insertText(" ");
  };
}

/** For presses: a button around the composer leaves the caret there, so that also a space is written on. */
export function keepCaret(event: MouseEvent) {
  const { currentTarget, target } = event;
  const isButton = currentTarget.contains(target as Element) && (target as Element).closest("button");
  if (isButton && document.activeElement?.closest(".composerField, .popover")) event.preventDefault();
}
