import { useEffect, useState } from "react";
import type { Call } from "../../../records/call.ts";
import { compactCallSubtitle } from "../../state/callTexts.ts";

/** "2 участника · 00:42". It has its own clock, so that nothing else is redrawn every second. */
export function CallSubtitle({ call }: { call: Call }): string {
  const [callClock, setCallClock] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setCallClock(Date.now()), 1000);
    return () => clearInterval(timer);
  }, []);
  return compactCallSubtitle(call, callClock);
}
