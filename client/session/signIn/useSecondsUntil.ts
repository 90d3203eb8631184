import { useSyncExternalStore } from "react";
import { serverNow } from "../../../shared/serverClock.ts";
import { secondsUntil } from "./signInTexts.ts";

/** Counts down to a time of the server; 0 once it has passed, and without one. */
export function useSecondsUntil(deadline: number | null): number {
  return useSyncExternalStore(everyQuarterSecond, () => secondsUntil(deadline, serverNow()));
}

function everyQuarterSecond(tick: () => void): () => void {
  const timer = setInterval(tick, 250);
  return () => clearInterval(timer);
}
