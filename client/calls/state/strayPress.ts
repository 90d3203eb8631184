import type { Effect } from "../../runtime/runtime.ts";

export const ignoreStrayPress: Effect = {
  id: "calls.strayPress",
  inputs: () => [],
  run: watchStrayPresses,
};

/**
 * Hanging up and answering make room for other buttons at once. The second click of a double press would place a new
 * call there, or turn the camera on, and the double click would enlarge a participant.
 */
export function watchStrayPresses(): () => void {
  let pressed: Element | null = null;
  function watch(event: MouseEvent) {
    if (event.detail < 2)
      pressed =
        event.target instanceof Element
          ? event.target.closest(":is(.callPanel, .callMenu, .compactCall) button")
          : null;
    else if (pressed?.isConnected === false) {
      event.stopPropagation();
      // A link opens without anybody hearing of the click.
      event.preventDefault();
    }
  }
  const listening = new AbortController();
  for (const type of ["click", "dblclick"] as const)
    window.addEventListener(type, watch, { capture: true, signal: listening.signal });
  return () => listening.abort();
}
