import { useCallback, useEffect, useEffectEvent, useRef } from "react";
import { ThrottledRefresher } from "./ThrottledRefresher.ts";

/** A `ThrottledRefresher` for a view. A new key drops what was asked for under the old one. */
export function useThrottledRefresh(key: string, refresh: (signal: AbortSignal) => unknown): () => void {
  const refresher = useRef<ThrottledRefresher>(null);
  const latestRefresh = useEffectEvent(refresh);

  useEffect(() => {
    const made = new ThrottledRefresher((signal) => latestRefresh(signal));
    refresher.current = made;
    return () => made.dispose();
  }, [key]);

  return useCallback(() => refresher.current?.request(), []);
}
