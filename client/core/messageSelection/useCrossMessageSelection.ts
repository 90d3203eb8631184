import { useEffect, useEffectEvent, useId, useLayoutEffect, useRef, useState, type RefObject } from "react";
import { selectableTextRanges } from "./selectableText.ts";
import { SELECTABLE, selectedPieces, selectionPoint, type MessageSelection } from "./selectionPoints.ts";

/**
 * Keeps a text selection alive in a list that removes the messages out of view. `enabled` is the build setting of
 * that list. `owner` names the user and the chat: with another one the selection ends. `copy` gives the text of the
 * whole range. Returns the ids of the two messages that have to stay drawn.
 */
export function useCrossMessageSelection(
  enabled: boolean,
  owner: string,
  scrollRef: RefObject<HTMLElement | null>,
  copy: (selection: MessageSelection) => Promise<string>,
  copyFallback: (text: string) => unknown,
): string[] {
  const highlightName = `velmo-history-${useId().replace(/[^a-z0-9]/gi, "")}`;
  const [held, setHeld] = useState<(MessageSelection & { owner: string }) | null>(null);
  if (held && (held.owner !== owner || !enabled)) setHeld(null);
  const dragging = useRef(false);

  const takePageSelection = useEffectEvent(() => {
    const page = getSelection();
    if (!page || page.isCollapsed || !scrollRef.current?.contains(page.focusNode)) return;
    const anchor = selectionPoint(page.anchorNode, page.anchorOffset);
    const focus = selectionPoint(page.focusNode, page.focusOffset);
    if (anchor && focus) setHeld({ owner, anchor, focus });
  });

  const press = useEffectEvent(({ button, shiftKey, target }: PointerEvent) => {
    if (button !== 0 || !(target instanceof Element) || target.closest("button, a, input, textarea")) return;
    if (!shiftKey) setHeld(null);
    dragging.current = Boolean(scrollRef.current?.contains(target) && target.closest(SELECTABLE));
  });

  // The browser gives a drag up once the node where it began is gone.
  const continueDrag = useEffectEvent(({ clientX, clientY }: PointerEvent) => {
    if (!dragging.current || !held) return;
    if (scrollRef.current?.querySelector(`[data-message-id="${CSS.escape(held.anchor.id)}"]`)) return;
    const caret = document.caretPositionFromPoint(clientX, clientY);
    const focus = caret && selectionPoint(caret.offsetNode, caret.offset);
    if (focus) setHeld({ ...held, focus });
  });

  const copySelection = useEffectEvent((event: ClipboardEvent) => {
    if (!held || isEditing()) return;
    event.preventDefault();
    // A refused clipboard leaves everything as it was, as the browser's own copy does.
    writeClipboard(copy({ anchor: held.anchor, focus: held.focus }), copyFallback).catch(() => {});
  });

  useEffect(() => {
    if (!enabled) return;
    const listening = new AbortController();
    const options = { signal: listening.signal };
    const endDrag = () => (dragging.current = false);
    document.addEventListener("selectionchange", () => takePageSelection(), options);
    document.addEventListener("pointerdown", (event) => press(event), options);
    document.addEventListener("pointermove", (event) => continueDrag(event), options);
    document.addEventListener("pointerup", endDrag, options);
    document.addEventListener("pointercancel", endDrag, options);
    document.addEventListener("copy", (event) => copySelection(event), options);
    document.addEventListener("keydown", (event) => event.key === "Escape" && setHeld(null), options);
    return () => listening.abort();
  }, [enabled]);

  useEffect(() => {
    if (!enabled || !("highlights" in CSS)) return;
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(`::highlight(${highlightName}) { background-color: rgba(86, 139, 240, 0.28); }`);
    document.adoptedStyleSheets.push(sheet);
    return () => {
      document.adoptedStyleSheets = document.adoptedStyleSheets.filter((other) => other !== sheet);
    };
  }, [enabled, highlightName]);

  // After every drawing: the list may have brought other messages onto the page.
  useLayoutEffect(() => (held && scrollRef.current ? paint(scrollRef.current, held, highlightName) : undefined));

  return held ? [held.anchor.id, held.focus.id] : [];
}

/** Returns what takes the paint off again. */
function paint(list: HTMLElement, selection: MessageSelection, highlightName: string): () => void {
  const pieces = selectedPieces(list, selection);
  const ranges = pieces.flatMap(({ element, start, end }) => selectableTextRanges(element, start, end));
  for (const { element } of pieces) element.toggleAttribute("data-retained-selection", true);
  CSS.highlights?.set(highlightName, new Highlight(...ranges));
  return () => {
    for (const { element } of pieces) element.removeAttribute("data-retained-selection");
    CSS.highlights?.delete(highlightName);
  };
}

function isEditing(): boolean {
  const focused = document.activeElement;
  return focused instanceof HTMLElement && (focused.isContentEditable || focused.matches("input, textarea"));
}

/** The clipboard takes a write only within the copy gesture, so it is handed the promise of the text. */
async function writeClipboard(text: Promise<string>, fallback: (text: string) => unknown): Promise<void> {
  if (typeof ClipboardItem === "undefined") {
    await fallback(await text);
    return;
  }
  const blob = text.then((plain) => new Blob([plain], { type: "text/plain" }));
  await navigator.clipboard.write([new ClipboardItem({ "text/plain": blob })]);
}
