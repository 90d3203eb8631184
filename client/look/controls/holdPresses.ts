/** Longer than one needs to see a change and to hold back. */
const SURPRISE_MS = 500;

/** A ref for what comes by itself over other things: a press that was on its way does nothing there. */
export function holdPresses(place: Element | null): void {
  // Not the place itself, through which the press would fall onto what lies behind it.
  for (const button of place?.querySelectorAll("button") ?? []) {
    button.animate({ pointerEvents: ["none", "none"] }, SURPRISE_MS);
  }
}
