import { serverNow } from "../../../shared/serverClock.ts";
import { ApiRequestError } from "./ApiRequestError.ts";

const DEFAULT_RATE_LIMIT_PAUSE_MS = 60_000;

/** Reads a Retry-After header, which holds seconds or an HTTP date, as whole seconds. */
export function parseRetryAfter(value: string | null | undefined, now = serverNow()): number | undefined {
  const text = value?.trim() ?? "";
  if (/^\d+$/.test(text)) return Number(text);
  const date = /^[a-z]/i.test(text) ? Date.parse(text) : NaN;
  return Number.isNaN(date) ? undefined : Math.max(0, Math.ceil((date - now) / 1000));
}

/** How long to leave the server alone after it answered 429. */
export function rateLimitPauseMs(error: unknown): number {
  const seconds = error instanceof ApiRequestError ? error.retryAfterSeconds : undefined;
  const named = seconds !== undefined && Number.isFinite(seconds) && seconds >= 0;
  return named ? Math.max(1, seconds) * 1000 : DEFAULT_RATE_LIMIT_PAUSE_MS;
}
