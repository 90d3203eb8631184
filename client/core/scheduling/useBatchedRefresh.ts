import { useCallback, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import type { AuthSession } from "../../records/session.ts";
import { isSameSession, sessionOwnerKey } from "../tokens/accessToken.ts";
import { type BatchedRefreshOperations, BatchedRefreshQueue } from "./BatchedRefreshQueue.ts";

export interface BatchedRefreshOptions extends Omit<BatchedRefreshOperations, "run"> {
  session: Pick<AuthSession, "accessToken" | "user"> | null;
  /** Nothing is sent while the page is in the background. */
  background: boolean;
  run(token: string, ids: string[], signal: AbortSignal, startedAt: number): Promise<unknown>;
}

export interface BatchedRefresh {
  /** Ignored when the token is of another login than the current one. */
  refresh(token: string, ids: Iterable<string>, force?: boolean): void;
  /** Grows with each change of the login. A renewed token is none. */
  loginGeneration: number;
}

/** A `BatchedRefreshQueue` for a view, which starts afresh with every login. */
export function useBatchedRefresh(options: BatchedRefreshOptions): BatchedRefresh {
  const { session, background } = options;
  const login = session ? sessionOwnerKey(session, "batchedRefresh") : "";
  const [seen, setSeen] = useState({ login, generation: 0 });
  if (seen.login !== login) setSeen({ login, generation: seen.generation + 1 });

  const live = useRef<{ queue: BatchedRefreshQueue; accepts(token: string): boolean }>(null);
  const latest = useEffectEvent(() => options);

  useLayoutEffect(() => {
    const queue = new BatchedRefreshQueue({
      now: () => latest().now(),
      collectDue: (horizon) => latest().collectDue(horizon),
      async run(ids, signal, startedAt) {
        const { session, run } = latest();
        if (session) await run(session.accessToken, ids, signal, startedAt);
      },
    });
    live.current = { queue, accepts: (token) => isSameSession(latest().session, token) };
    return () => queue.reset();
  }, [login]);

  useLayoutEffect(() => live.current?.queue.setActive(login !== "" && !background), [login, background]);

  const refresh = useCallback<BatchedRefresh["refresh"]>((token, ids, force) => {
    if (live.current?.accepts(token)) live.current.queue.enqueue(ids, force);
  }, []);
  return { refresh, loginGeneration: seen.generation };
}
