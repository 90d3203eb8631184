/** One for each thing that is still to come. */
const awaited = new Set<object>();
let held = "";

/**
 * What one types after a press is meant for what that opens. Until its code has come, the field from before may still
 * have the focus, and an Enter would send from there. So the letters wait, and go to whatever has the focus then.
 */
export function holdLetters(): () => void {
  const coming = {};
  awaited.add(coming);
  addEventListener("keydown", hold, true);
  // Whoever turns elsewhere writes on there.
  addEventListener("mousedown", turnAway, true);
  return () => letGo([coming]);
}

function hold(event: KeyboardEvent): void {
  const { key, ctrlKey, metaKey, altKey } = event;
  if (ctrlKey || metaKey || altKey) return;
  if (key.length === 1) held += key;
  else if (key === "Backspace") held = held.slice(0, -1);
  else if (key === "Tab" || key === "Escape") return turnAway(event);
  else if (key !== "Enter") return;
  event.preventDefault();
  event.stopImmediatePropagation();
}

function turnAway({ detail }: UIEvent): void {
  // The second press of a double click goes nowhere else. What is no longer waited for may never come.
  if (detail < 2) letGo([...awaited]);
}

function letGo(settled: readonly object[]): void {
  requestAnimationFrame(() => {
    for (const one of settled) awaited.delete(one);
    if (awaited.size > 0) return;
    removeEventListener("keydown", hold, true);
    removeEventListener("mousedown", turnAway, true);
    if (!held) return;
    // A button that has the focus now hears the first, and may pass the focus on.
    document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", { key: held.trim()[0], bubbles: true }));
    document.execCommand("insertText", false, held);
    held = "";
  });
}
