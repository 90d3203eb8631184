import { keepFocus } from "./keepFocus.ts";
import { openMenusByKey } from "./openMenusByKey.ts";

/** What browsers leave to the page for those who use it without a pointer. */
export function helpKeyboard(): void {
  keepFocus();
  openMenusByKey();
  // Most starts see no field but the message's. A load that failed is tried again with the next one.
  document.addEventListener("focusin", ({ target }) => {
    if (target instanceof Element && target.matches("input, .input"))
      import("./undoInPlace.ts").then((code) => code.undoInPlace()).catch(() => {});
  });
}
