import { keepFocus } from "./keepFocus.ts";
import { openMenusByHold } from "./openMenusByHold.ts";
import { undoInPlace } from "./undoInPlace.ts";

/** What browsers leave to the page for those who use it without a pointer. */
export function helpKeyboard(): void {
  keepFocus();
  openMenusByKey();
  openMenusByHold();
  undoInPlace();
}

/** A Mac has no menu key, and its browsers leave out the Shift+F10 that stands for it elsewhere. */
function openMenusByKey(): void {
  if (!navigator.platform.startsWith("Mac")) return;
  // Menus and dialogs keep their keys to themselves.
  addEventListener("keydown", openMenu, { capture: true });
}

function openMenu(event: KeyboardEvent): void {
  if (event.key !== "F10" || !event.shiftKey || !(event.target instanceof Element)) return;
  event.preventDefault();
  const { left: clientX, bottom: clientY } = event.target.getBoundingClientRect();
  event.target.dispatchEvent(
    new MouseEvent("contextmenu", { bubbles: true, cancelable: true, clientX, clientY, view: window }),
  );
}
