import { keepFocus } from "./keepFocus.ts";
import { openMenusByHold } from "./openMenusByHold.ts";
import { openMenusByKey } from "./openMenusByKey.ts";
import { undoInPlace } from "./undoInPlace.ts";

/** What browsers leave to the page for those who use it without a pointer. */
export function helpKeyboard(): void {
  keepFocus();
  openMenusByKey();
  openMenusByHold();
  undoInPlace();
}
