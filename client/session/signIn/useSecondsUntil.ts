import { useCallback, useSyncExternalStore } from "react";
import { secondsUntil } from "./signInTexts.ts";

/** Counts down to a time of `performance.now()`; 0 once it has passed, and without one. */
export function useSecondsUntil(deadline: number | null): number {
  const subscribe = useCallback(
    (tick: () => void) => {
      const timer = setInterval(() => {
        if (secondsUntil(deadline, performance.now()) === 0) clearInterval(timer);
        tick();
      }, 250);
      return () => clearInterval(timer);
    },
    [deadline],
  );
  return useSyncExternalStore(subscribe, () => secondsUntil(deadline, performance.now()));
}
