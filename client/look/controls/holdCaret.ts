/**
 * For what opens with the caret in it: the second half of a double click would take the caret away again, or press the
 * name of a field or a switch that has come under it.
 */
export function holdCaret(): () => void {
  const shown = new AbortController();
  const keep = (event: MouseEvent) => event.detail > 1 && event.preventDefault();
  for (const half of ["mousedown", "click"] as const)
    addEventListener(half, keep, { capture: true, once: true, signal: shown.signal });
  return () => shown.abort();
}
