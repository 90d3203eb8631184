import { useSyncExternalStore } from "react";

/** While there is one, nothing outside of it takes input. */
export function useFullScreenElement(): Element | null {
  return useSyncExternalStore(watchFullScreen, () => document.fullscreenElement);
}

function watchFullScreen(onChange: () => void): () => void {
  document.addEventListener("fullscreenchange", onChange);
  return () => document.removeEventListener("fullscreenchange", onChange);
}
