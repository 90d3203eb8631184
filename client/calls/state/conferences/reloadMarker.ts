import { defineResource } from "../../../runtime/runtime.ts";

const CONFERENCE_RELOAD_KEY = "velmo.conference.reload.v1";

/**
 * What the page before this one was in, if this one has come of its reload. Every page asks at its start: one that was
 * reached in another way has to forget it, or its own reload would put the user on the air.
 */
export const reloadMarker = defineResource("conferenceReloadMarker", "device", () => {
  const [arrival] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
  const isReload = arrival?.type === "reload";
  if (!isReload) storeReloadMarker(null);
  return {
    /** Null once it has been followed or given up. */
    due: isReload ? readReloadMarker() : null,
    readAt: performance.now(),
  };
});

/** Null removes it. */
export function storeReloadMarker(marker: string | null): void {
  try {
    if (marker) sessionStorage.setItem(CONFERENCE_RELOAD_KEY, marker);
    else sessionStorage.removeItem(CONFERENCE_RELOAD_KEY);
  } catch {
    // Without it a reload ends in the chat, as anywhere else.
  }
}

function readReloadMarker(): string | null {
  try {
    return sessionStorage.getItem(CONFERENCE_RELOAD_KEY);
  } catch {
    return null;
  }
}
