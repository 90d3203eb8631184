import { type MouseEvent, useEffect } from "react";
import { composerField, composerState } from "../conversations/drafts/composerState.ts";
import { openConversation } from "../conversations/history/openConversation.ts";
import { isThreadInSight } from "../conversations/history/threadViewport.ts";
import type { AppRuntime } from "../runtime/runtime.ts";
import { useApp } from "../runtime/context.ts";

const TAKES_LETTERS = "input:not([type=range]), textarea, select, [contenteditable], [popover]";

/**
 * Whoever has pressed something anywhere and then writes or pastes means the open chat's composer: the first letter
 * leads there. Once a text has been begun, so does the press itself if it is in the history, since the next key may be
 * a space or Enter: the returned function is for clicks.
 */
export function useWritingOn() {
  const app = useApp();
  useEffect(() => {
    function onKey({ key, code, ctrlKey, metaKey, altKey, defaultPrevented }: KeyboardEvent) {
      const isMeant = ctrlKey || metaKey ? code === "KeyV" : /^\S$/.test(key);
      if (isMeant && !altKey && !defaultPrevented) writeOn(app);
    }
    document.addEventListener("keydown", onKey);
    return () => document.removeEventListener("keydown", onKey);
  }, [app]);

  return ({ target, nativeEvent }: MouseEvent<HTMLElement, PointerEvent>) => {
    const isLook = (target as Element).closest(".threadBody") && getSelection()?.isCollapsed;
    // A touch would call up the keyboard.
    const isByMouse = nativeEvent.pointerType === "mouse";
    if (isLook && isByMouse && app.slice(composerState).get().composerHasText) writeOn(app);
  };
}

function writeOn(app: AppRuntime) {
  const awaitsOther = app.slice(openConversation).get().awaitedOpening !== null;
  const isTaken = document.activeElement?.closest(TAKES_LETTERS);
  if (isThreadInSight(app) && !awaitsOther && !isTaken) app.resource(composerField).current?.focus();
}

/** For presses: a button around the composer leaves the caret there, so that also a space is written on. */
export function keepCaret(event: MouseEvent) {
  const { currentTarget, target } = event;
  const isButton = currentTarget.contains(target as Element) && (target as Element).closest("button");
  if (isButton && document.activeElement?.closest(".composerField, .popover")) event.preventDefault();
}
