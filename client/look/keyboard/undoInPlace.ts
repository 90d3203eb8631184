const FIELDS = "input, textarea, [contenteditable]";

/** Some browsers have one history for all fields, so an undo in a search would go on in the form beside it. */
export function undoInPlace(): void {
  addEventListener("beforeinput", stayInField, { capture: true });
}

function stayInField(event: InputEvent): void {
  const { activeElement } = document;
  if (event.inputType.startsWith("history") && activeElement !== event.target && activeElement?.matches(FIELDS)) {
    event.preventDefault();
    // An editor has a history of its own.
    event.stopPropagation();
  }
}
