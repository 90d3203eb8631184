/** For what opens with the caret in it: the second half of a double click would take the caret away again. */
export function holdCaret(): () => void {
  const shown = new AbortController();
  const keep = (event: MouseEvent) => event.detail > 1 && event.preventDefault();
  addEventListener("mousedown", keep, { capture: true, once: true, signal: shown.signal });
  return () => shown.abort();
}
