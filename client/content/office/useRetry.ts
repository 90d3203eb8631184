import { useEffect, useState } from "react";
import { onServerReturn } from "../../core/requests/serverReturn.ts";

export interface Retry {
  /** Grows whenever a failed load is to be made again. */
  readonly attempt: number;
  readonly failure: { readonly error: unknown } | undefined;
  fail(error: unknown): void;
  retry(): void;
}

/** A renewed token must not load again what is on screen. What has failed is tried with it, and after an outage. */
export function useRetry(token: string): Retry {
  const [attempt, setAttempt] = useState(0);
  const [failure, setFailure] = useState<{ error: unknown; token: string }>();

  function retry() {
    setFailure(undefined);
    setAttempt(attempt + 1);
  }

  if (failure && failure.token !== token) retry();
  useEffect(() => (failure ? onServerReturn(retry) : undefined));

  return { attempt, failure, retry, fail: (error) => setFailure({ error, token }) };
}
