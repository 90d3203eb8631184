import { useEffect, useEffectEvent } from "react";
import { apiConferenceWhiteboard } from "../../../core/endpoints/conferenceSessions.ts";
import { useApp } from "../../../runtime/context.ts";
import { currentLogin } from "../../../session/login.ts";
import { subscribeWhiteboardUpdates } from "./sheetNews.ts";

/** Waits for a meeting's drawing sheet, so that a meeting without one needs no drawing code. */
export function UntouchedSheet({ sessionId, onSheet }: { sessionId: string; onSheet: () => void }) {
  const app = useApp();
  const wake = useEffectEvent(onSheet);
  useEffect(() => {
    const looking = new AbortController();
    async function look() {
      const token = currentLogin(app)?.accessToken ?? "";
      // After a failure the sheet's own session goes on asking.
      const hasSheet = await apiConferenceWhiteboard(token, sessionId)
        .read(looking.signal)
        .then(({ sheet }) => sheet !== null)
        .catch(() => true);
      if (hasSheet && !looking.signal.aborted) wake();
    }
    void look();
    const unsubscribe = subscribeWhiteboardUpdates((changed = sessionId) => {
      if (changed === sessionId) void look();
    });
    return () => {
      looking.abort();
      unsubscribe();
    };
  }, [app, sessionId]);
  return null;
}
