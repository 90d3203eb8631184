import { messageOf } from "../../../shared/untrusted.ts";
import { ApiRequestError } from "./ApiRequestError.ts";

// How browsers, Node, the host's bridge and gateways word a connection that failed.
const NETWORK_FAILURES = [
  /^request (timed out after \d+ms|to .+ timed out|failed with status (408|50[234]))$/,
  /^(network\s*error|network request failed|failed to fetch|fetch failed|load failed|error_disconnected)$/,
  /^(connection (refused|reset|closed|lost|aborted)|socket hang up)$/,
  /^(proxy error|bad gateway|service unavailable|gateway timeout|server returned a non-json response)$/,
  /^api .+ returned html instead of json: .*(50[234]|bad gateway|service unavailable|gateway timeout)/,
  /(?<![a-z])(econnrefused|econnreset|enetunreach|ehostunreach|etimedout)(?![a-z])/,
  /50[234]\s+(bad gateway|service unavailable|gateway timeout)/,
  /^the (network connection was lost|internet connection appears to be offline)\.?$/,
  /\bnet::err_(timed_out|network_changed|internet_disconnected|address_(invalid|unreachable)|name_not_resolved)\b/,
  /\bnet::err_connection_(timed_out|reset|refused|closed|aborted)\b/,
];

/** Russian from the first or second word on. A line for logs may quote Russian too, but further in. */
const WRITTEN_FOR_USERS = /^\S*\s?\S?[а-яё]/i;
/** A second sentence, or one that begins with an imperative. */
const NAMES_NEXT_STEP = /\. |^\S+[ийь]те /;

export function isNetworkErrorMessage(message: string): boolean {
  const text = message.trim().toLowerCase();
  return NETWORK_FAILURES.some((pattern) => pattern.test(text));
}

/**
 * What to show of a failure: its own words when they were written for users. A line for logs is never shown; the
 * fallback then says what has failed, followed by a next step unless it names one itself.
 */
export function describeFailure(error: unknown, fallback: string): string {
  const message = messageOf(error).trim();
  if (isNetworkErrorMessage(message)) return "Нет связи с сервером. Проверьте соединение и попробуйте снова.";
  if (WRITTEN_FOR_USERS.test(message)) return message;
  return !message || NAMES_NEXT_STEP.test(fallback)
    ? fallback
    : `${fallback.replace(/\.$/, "")}. ${nextStepAfter(error)}`;
}

function nextStepAfter(error: unknown): string {
  const status = error instanceof ApiRequestError ? error.status : 0;
  if (status === 403) return "Если вам нужен доступ, обратитесь к администратору.";
  if (status === 413) return "Уменьшите размер и попробуйте снова.";
  return status >= 500 ? "Попробуйте позже." : "Попробуйте ещё раз.";
}
