import { ApiRequestError, hasErrorStatus } from "../core/requests/ApiRequestError.ts";
import { isNetworkErrorMessage } from "../core/requests/networkErrors.ts";

export interface FailureRecord {
  /** 0 when the server didn't answer. */
  readonly status: number;
  readonly failedAt: number;
  /** Null: don't try again unasked. */
  readonly retryAfterMs: number | null;
}

const RETRY_AFTER_MS = 30_000;

export function toFailureRecord(error: unknown, now: number): FailureRecord {
  if (!(error instanceof ApiRequestError)) return { status: 0, failedAt: now, retryAfterMs: RETRY_AFTER_MS };
  const askedMs = error.status === 429 ? (error.retryAfterSeconds ?? 0) * 1000 : 0;
  const retryAfterMs = hasErrorStatus(error, 403, 404) ? null : Math.max(askedMs, RETRY_AFTER_MS);
  return { status: error.status, failedAt: now, retryAfterMs };
}

export function isWithinRetryAfter(failure: FailureRecord | null, now: number): boolean {
  return failure !== null && (failure.retryAfterMs === null || now - failure.failedAt < failure.retryAfterMs);
}

/** The server itself was never reached. The desktop's bridge reports that as a gateway does. */
export function isUnanswered(failure: FailureRecord | null): boolean {
  return failure !== null && [0, 502, 504].includes(failure.status);
}

/** The network or a gateway failed: nothing to tell the user, and worth another try. */
export function isTransientRequestError(error: unknown): boolean {
  return hasErrorStatus(error, 408, 502, 503, 504) || (error instanceof Error && isNetworkErrorMessage(error.message));
}
