/** Longer than one needs to see a change and to hold back, and than the pause in a double click. */
const SURPRISE_MS = 500;

/** A ref for what comes by itself, or in the place of something else: a press that was on its way does nothing there. */
export function holdPresses(place: Element | null): void {
  if (!place) return;
  // Not a place with buttons itself, through which the press would fall onto what lies behind it.
  for (const button of place.matches("button") ? [place] : place.querySelectorAll("button"))
    button.animate({ pointerEvents: ["none", "none"] }, SURPRISE_MS);
}

/**
 * A ref for a button that others change too, or for what holds such buttons: one that has just taken another meaning
 * takes no press yet, nor does any once the rows around it have moved, or its own in a long list.
 */
export function steady(place: Element | null) {
  if (!place) return undefined;
  const row = place.closest("[aria-posinset]");
  const changes = new MutationObserver((records) => {
    for (const { type, target } of records) {
      const changed = target instanceof Element ? target : target.parentElement;
      const button = target === row ? place : changed?.closest("button");
      // What changes inside a row is no reason to hold those of the others.
      if (changed && (button || type === "childList")) holdPresses(button ?? changed);
    }
  });
  changes.observe(place, { subtree: true, childList: true, characterData: true, attributeFilter: ["aria-label"] });
  // Scrolling leaves it as it is.
  if (row) changes.observe(row, { attributeFilter: ["aria-posinset"] });
  return () => changes.disconnect();
}
