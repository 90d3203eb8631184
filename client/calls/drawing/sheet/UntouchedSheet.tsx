import { useEffect, useEffectEvent } from "react";
import { isTransientRequestError } from "../../../conversations/loadFailure.ts";
import { apiConferenceWhiteboard } from "../../../core/endpoints/conferenceSessions.ts";
import { useApp } from "../../../runtime/context.ts";
import { currentLogin } from "../../../session/login.ts";
import { after } from "../../engine/room/Reaction.ts";
import { subscribeWhiteboardUpdates } from "./sheetNews.ts";

const RETRY_MS = 3000;

/** Waits for a meeting's drawing sheet, so that a meeting without one needs no drawing code. */
export function UntouchedSheet({ sessionId, onSheet }: { sessionId: string; onSheet: () => void }) {
  const app = useApp();
  const wake = useEffectEvent(onSheet);
  useEffect(() => {
    const looking = new AbortController();
    async function look() {
      const token = currentLogin(app)?.accessToken ?? "";
      try {
        const { sheet } = await apiConferenceWhiteboard(token, sessionId).read(looking.signal);
        if (sheet && !looking.signal.aborted) wake();
      } catch (error) {
        // Without a connection the drawing code would not load either, which nobody has asked for.
        if (isTransientRequestError(error)) after(RETRY_MS, looking.signal, look);
        // The sheet's own session knows what to make of it.
        else if (!looking.signal.aborted) wake();
      }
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
