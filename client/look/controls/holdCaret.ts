/**
 * For what comes under the pointer with a press, often with the caret in it: the second half of a double click would take
 * the caret away again, or press the button, the switch or the name of a field that now stands there.
 */
export function holdCaret(): () => void {
  const shown = new AbortController();
  function drop(event: MouseEvent) {
    if (event.detail < 2) return;
    event.preventDefault();
    event.stopPropagation();
  }
  for (const half of ["mousedown", "click"] as const)
    addEventListener(half, drop, { capture: true, once: true, signal: shown.signal });
  return () => shown.abort();
}
