let holders = 0;
let held = "";

/**
 * What one types after a press is meant for what that opens. Until its code has come, the field from before may still
 * have the focus, and an Enter would send from there. So the letters wait, and go to whatever has the focus then.
 */
export function holdLetters(): () => void {
  holders += 1;
  addEventListener("keydown", hold, true);
  // Whoever turns elsewhere writes on there.
  addEventListener("pointerdown", turnAway, true);
  return () =>
    requestAnimationFrame(() => {
      holders -= 1;
      if (holders === 0) release();
    });
}

function hold(event: KeyboardEvent): void {
  const { key, ctrlKey, metaKey, altKey } = event;
  if (ctrlKey || metaKey || altKey) return;
  if (key.length === 1) held += key;
  else if (key === "Backspace") held = held.slice(0, -1);
  else if (key === "Tab" || key === "Escape") return turnAway();
  else if (key !== "Enter") return;
  event.preventDefault();
  event.stopImmediatePropagation();
}

function turnAway(): void {
  requestAnimationFrame(release);
}

function release(): void {
  removeEventListener("keydown", hold, true);
  removeEventListener("pointerdown", turnAway, true);
  if (held) document.execCommand("insertText", false, held);
  held = "";
}
