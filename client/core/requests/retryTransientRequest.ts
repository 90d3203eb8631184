import { abortableDelay } from "../scheduling/abortableDelay.ts";
import { backoffWithJitter } from "../scheduling/backoff.ts";
import { ApiRequestError, isRetryableError } from "./ApiRequestError.ts";

const MAX_TRIES = 3;
/** Somebody is waiting for the result: a longer pause is reported as a failure instead. */
const MAX_PAUSE_MS = 10_000;

/** Only for operations that are safe to repeat: reads, and creates that carry a client request id. */
export async function retryTransientRequest<Result>(
  operation: (signal: AbortSignal) => Promise<Result>,
  signal = new AbortController().signal,
): Promise<Result> {
  for (let attempt = 0; ; attempt += 1) {
    signal.throwIfAborted();
    try {
      return await operation(signal);
    } catch (error) {
      const askedSeconds = (error instanceof ApiRequestError && error.retryAfterSeconds) || 0;
      const pauseMs = Math.max(askedSeconds * 1000, backoffWithJitter(attempt));
      if (attempt + 1 === MAX_TRIES || !isRetryableError(error) || pauseMs > MAX_PAUSE_MS) throw error;
      await abortableDelay(pauseMs, signal);
    }
  }
}
