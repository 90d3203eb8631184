/** Nobody sees what has come under the pointer, and presses it, any sooner. */
const REACTION_MS = 300;
/** What moves when others write, join, or are found. */
const MOVING = ".chatRow, :is(.virtualRows, .searchResults, .callsPanel) button, [data-message-id] :is(button, a)";

/** What was under the pointer when that last moved, unless the user has moved the page since. */
let aimed: Element | null = null;
let shown: Element | null = null;
let shownSince = 0;
let pressed: Element | null = null;
let pressedAt = 0;

/**
 * A message moves the chats of the list, or those above it, just as one presses there; a late answer moves the people
 * who were found. The press then goes to what was under the pointer, or nowhere if that has gone. Asking for it again
 * changes nothing.
 */
export function keepAim(): void {
  const passive = { capture: true, passive: true };
  addEventListener("pointermove", aim, passive);
  addEventListener("pointerover", show, passive);
  addEventListener("pointerdown", press, passive);
  for (const own of ["wheel", "keydown"]) addEventListener(own, forget, passive);
  for (const end of ["click", "contextmenu"] as const) addEventListener(end, redirect, { capture: true });
}

/** Not what is inside, which may be drawn anew before the press. */
function aim({ target }: Event): void {
  aimed = controlAt(target);
}

/** Browsers also report what has come under a pointer that rests. */
function show({ target, timeStamp }: Event): void {
  const control = controlAt(target);
  if (control !== shown) shownSince = timeStamp;
  shown = control;
}

function press({ target, timeStamp }: Event): void {
  pressed = controlAt(target);
  pressedAt = timeStamp;
}

function forget(): void {
  aimed = null;
}

function redirect(event: PointerEvent): void {
  const control = controlAt(event.target);
  if (!aimed || event.pointerType !== "mouse" || control === aimed) return;
  // What has moved while the button was down leaves the click to the list around it.
  if (control ? control === shown && pressedAt - shownSince > REACTION_MS : pressed !== aimed) return;
  event.preventDefault();
  event.stopPropagation();
  aimed.dispatchEvent(new PointerEvent(event.type, event));
}

function controlAt(place: EventTarget | null): Element | null {
  return place instanceof Element ? place.closest(MOVING) : null;
}
