/** For whatever gives an editor its focus back: the browser would put the caret before the first word. */
export function rememberCaret(): () => void {
  const page = getSelection();
  const caret = page?.rangeCount ? page.getRangeAt(0).cloneRange() : null;
  const place = caret?.startContainer;
  return () => {
    const editor = document.activeElement?.closest("[contenteditable]");
    if (!caret || !editor?.contains(caret.startContainer)) return;
    if (caret.startContainer !== place) {
      // Another text has come into the editor meanwhile, and one writes on after it.
      caret.selectNodeContents(editor);
      caret.collapse();
    }
    page?.removeAllRanges();
    page?.addRange(caret);
  };
}
