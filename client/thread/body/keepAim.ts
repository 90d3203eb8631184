/** Nobody sees what has come under the pointer, and presses it, any sooner. */
const REACTION_MS = 300;
/** What moves when others write. */
const MOVING = ".chatRow, [data-message-id] :is(button, a)";

/** What was under the pointer when that last moved, unless the user has moved the page since. */
let aimed: Element | null = null;
let shown: Element | null = null;
let shownSince = 0;
let pressedAt = 0;

/**
 * A message moves the chats of the list, or those above it, just as one presses there. The press then goes to what was
 * under the pointer, or nowhere if that has gone. Asking for it again changes nothing.
 */
export function keepAim(): void {
  const passive = { capture: true, passive: true };
  addEventListener("pointermove", aim, passive);
  addEventListener("pointerover", show, passive);
  addEventListener("pointerdown", press, passive);
  for (const own of ["wheel", "keydown"]) addEventListener(own, forget, passive);
  for (const end of ["click", "contextmenu"] as const) addEventListener(end, redirect, { capture: true });
}

function aim({ target }: Event): void {
  aimed = target instanceof Element ? target : null;
}

/** Browsers also report what has come under a pointer that rests. */
function show({ target, timeStamp }: Event): void {
  const control = controlAt(target);
  if (control !== shown) shownSince = timeStamp;
  shown = control;
}

function press({ timeStamp }: Event): void {
  pressedAt = timeStamp;
}

function forget(): void {
  aimed = null;
}

function redirect(event: PointerEvent): void {
  const control = controlAt(event.target);
  const meant = aimed;
  if (!control || !meant || event.pointerType !== "mouse" || control === controlAt(meant)) return;
  if (control === shown && pressedAt - shownSince > REACTION_MS) return;
  event.preventDefault();
  event.stopPropagation();
  meant.dispatchEvent(new PointerEvent(event.type, event));
}

function controlAt(place: EventTarget | null): Element | null {
  return place instanceof Element ? place.closest(MOVING) : null;
}
