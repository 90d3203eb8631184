import { captureAccount, type DiagnosticsSender } from "../../../../core/calls/diagnosticsBinding.ts";
import { apiRequest } from "../../../../core/requests/apiRequest.ts";
import { ApiRequestError } from "../../../../core/requests/ApiRequestError.ts";

const TIMEOUT_MS = 5000;

/** Sends for the account of this moment, and falls silent when that has gone. Never sets off a token renewal. */
export function sendCallDiagnostics({ durable }: { durable: boolean }): DiagnosticsSender {
  const { currentToken } = captureAccount();
  return async (body) => {
    const token = currentToken();
    if (!token) return;
    try {
      await apiRequest("/v1/call-diagnostics", {
        method: "POST",
        token,
        body,
        retryOnUnauthorized: false,
        timeoutMs: TIMEOUT_MS,
      });
    } catch (error) {
      const isRefused =
        error instanceof ApiRequestError && error.status >= 400 && error.status < 500 && error.status !== 429;
      if (durable || !isRefused) throw error;
    }
  };
}
