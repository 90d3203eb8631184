import { useEffect, useState } from "react";
import { apiListPolls } from "../../core/endpoints/polls.ts";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import { followPolls } from "./followPolls.ts";

/** Absent until it is known, and after a failure. */
export function usePollCount(conversationId: string): number | undefined {
  const app = useApp();
  const [known, setKnown] = useState<{ conversationId: string; count: number | undefined }>();

  useEffect(() => {
    const shown = new AbortController();
    async function count() {
      const page = await apiListPolls(currentLogin(app)?.accessToken ?? "", conversationId, "", "", 1).catch(
        (error: unknown) => console.warn("[polls] not counted", error),
      );
      if (!shown.signal.aborted) setKnown({ conversationId, count: page?.total_count });
    }
    followPolls(app, conversationId, count, shown.signal);
    return () => shown.abort();
  }, [app, conversationId]);

  return known?.conversationId === conversationId ? known.count : undefined;
}
