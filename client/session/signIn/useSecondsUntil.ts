import { useSyncExternalStore } from "react";
import { secondsUntil } from "./signInTexts.ts";

/** Counts down to a time of the page's own clock, or of the one given; 0 once it has passed, and without one. */
export function useSecondsUntil(deadline: number | null, clock = () => performance.now()): number {
  return useSyncExternalStore(everyQuarterSecond, () => secondsUntil(deadline, clock()));
}

function everyQuarterSecond(tick: () => void): () => void {
  const timer = setInterval(tick, 250);
  return () => clearInterval(timer);
}
