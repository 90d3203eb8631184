import type { Effect } from "../../runtime/runtime.ts";

/**
 * Hanging up and answering make room for other buttons at once. The second click of a double press would place a new
 * call there, or turn the camera on.
 */
export const ignoreStrayPress: Effect = {
  id: "calls.strayPress",
  inputs: () => [],
  run() {
    let pressed: Element | null = null;
    function watch(event: MouseEvent) {
      if (event.detail < 2)
        pressed = event.target instanceof Element ? event.target.closest(".callPanel button") : null;
      else if (pressed?.isConnected === false) event.stopPropagation();
    }
    window.addEventListener("click", watch, { capture: true });
    return () => window.removeEventListener("click", watch, { capture: true });
  },
};
