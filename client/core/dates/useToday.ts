import { useSyncExternalStore } from "react";

// Timers stand still while the computer sleeps, so one timer set for midnight would come late.
const CHECK_EVERY_MS = 60_000;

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
