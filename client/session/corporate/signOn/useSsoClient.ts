import { useEffect, useState } from "react";
import type { SsoClient } from "../client/ssoClient.ts";
import { ssoErrorMessage } from "../client/ssoError.ts";

type CreateClient<Result> = (signal: AbortSignal) => Promise<SsoClient<Result>>;

/** Neither a client nor an error while it is being made. The signal aborts when `create` changes or the view goes. */
export function useSsoClient<Result>(create: CreateClient<Result>) {
  const [attempt, setAttempt] = useState(0);
  const [outcome, setOutcome] = useState<{ client?: SsoClient<Result>; error?: string }>({});

  useEffect(() => {
    const stop = new AbortController();
    create(stop.signal).then(
      (client) => stop.signal.aborted || setOutcome({ client }),
      (error: unknown) => stop.signal.aborted || setOutcome({ error: ssoErrorMessage(error) }),
    );
    return () => {
      stop.abort();
      setOutcome({});
    };
  }, [create, attempt]);

  return { ...outcome, retry: () => setAttempt((count) => count + 1) };
}
