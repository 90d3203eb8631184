import { useEffect, useState } from "react";
import { serverNow } from "../../../shared/serverClock.ts";

/** The server's time in milliseconds, taken again at this pace and whenever the window is shown. */
export function useClock(everyMs: number): number {
  const [now, setNow] = useState(serverNow);
  useEffect(() => {
    const tick = () => setNow(serverNow());
    const timer = setInterval(tick, everyMs);
    document.addEventListener("visibilitychange", tick);
    return () => {
      clearInterval(timer);
      document.removeEventListener("visibilitychange", tick);
    };
  }, [everyMs]);
  return now;
}
