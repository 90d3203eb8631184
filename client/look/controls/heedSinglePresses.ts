/**
 * Many people press twice where one press is meant. By then the next row's button may lie below the pointer, or the same
 * one would take back what it has just done. So a quick further press counts only if all is as the one before found it.
 */
export function heedSinglePresses(): void {
  let found = factsOf(null);
  function dropSecondHalf(event: MouseEvent) {
    const facts = factsOf(event.target);
    if (event.detail > 1 && facts.some((fact, index) => fact !== found[index])) {
      event.preventDefault();
      event.stopPropagation();
    }
    if (event.detail === 1 || event.type === "click") found = facts;
  }
  addEventListener("mousedown", dropSecondHalf, { capture: true });
  addEventListener("click", dropSecondHalf, { capture: true });
}

/** What tells one press from another to whoever presses. */
function factsOf(target: EventTarget | null): unknown[] {
  const control = target instanceof Element ? target.closest<HTMLElement>("button, a, label") : null;
  // Each page brings its own way back, and two quick presses lead two pages back.
  if (control?.ariaLabel?.startsWith("Назад")) return ["Назад"];
  // A tooltip says what a press does, also where the text below it changes with each.
  const words = control?.title || control?.ariaLabel || control?.textContent;
  return [control, words, control?.ariaExpanded, control?.ariaPressed];
}
