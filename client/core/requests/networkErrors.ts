import { messageOf } from "../../../shared/untrusted.ts";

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

export function isNetworkErrorMessage(message: string): boolean {
  const text = message.trim().toLowerCase();
  return NETWORK_FAILURES.some((pattern) => pattern.test(text));
}

/** What to show of a failure or its message: its own words when they were written for users, never a line for logs. */
export function describeFailure(
  error: unknown,
  fallback = "Не удалось выполнить действие. Попробуйте ещё раз.",
): string {
  const message = messageOf(error);
  if (isNetworkErrorMessage(message)) return "Нет связи с сервером. Проверьте соединение и попробуйте снова.";
  return /[а-яё]/i.test(message) && !message.includes("returned HTML instead of JSON") ? message : fallback;
}
