/** For whatever gives an editor its focus back: the browser would put the caret before the first word. */
export function rememberCaret(): () => void {
  const page = getSelection();
  const caret = page?.rangeCount ? page.getRangeAt(0).cloneRange() : null;
  return () => {
    if (!caret || !document.activeElement?.closest("[contenteditable]")?.contains(caret.startContainer)) return;
    page?.removeAllRanges();
    page?.addRange(caret);
  };
}
