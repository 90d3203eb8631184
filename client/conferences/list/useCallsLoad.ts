import { useEffect, useState } from "react";
import { conferenceLoads } from "../../calls/state/conferences/conferenceLoads.ts";
import { refreshConferencesThrottled } from "../../calls/state/conferences/refreshConferencesThrottled.ts";
import { realtimeLink } from "../../frame/realtime/realtimeLink.ts";
import { useApp, useSlice } from "../../runtime/context.ts";

export type CallsLoad = "loading" | "failed" | "ready";

const RETRY_MS = 30_000;

/** Tells whether an empty list means that there is nothing. A failed reading is repeated for as long as somebody looks. */
export function useCallsLoad(): CallsLoad {
  const app = useApp();
  const link = useSlice(realtimeLink, (state) => state.realtimeState);
  const [load, setLoad] = useState<CallsLoad>("loading");
  const [attempt, setAttempt] = useState(0);
  useEffect(() => {
    let retry: ReturnType<typeof setTimeout> | undefined;
    let left = false;
    const loads = app.resource(conferenceLoads);
    // A refusal holds only until somebody looks.
    if (loads.failure?.retryAfterMs === null) loads.failure = null;
    void refreshConferencesThrottled(app).then(() => {
      if (left) return;
      const hasFailed = loads.failure !== null;
      setLoad(hasFailed ? "failed" : "ready");
      if (hasFailed) retry = setTimeout(() => setAttempt(attempt + 1), RETRY_MS);
    });
    return () => {
      left = true;
      clearTimeout(retry);
    };
  }, [app, link, attempt]);
  return load;
}
