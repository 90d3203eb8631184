import { useSyncExternalStore } from "react";

// A timer for midnight would stand still while the computer sleeps, and nothing tells a page of the waking.
const CHECK_EVERY_MS = 2000;

/** Local midnight of the current day in milliseconds; redraws when the day changes. */
export function useToday(): number {
  return useSyncExternalStore(watchClock, startOfToday);
}

function startOfToday(): number {
  return new Date().setHours(0, 0, 0, 0);
}

function watchClock(check: () => void): () => void {
  const timer = setInterval(check, CHECK_EVERY_MS);
  return () => clearInterval(timer);
}
