import { DISCOVERY_PATH } from "../../../shared/servers/discovery.ts";
import { hearServerTime } from "../../../shared/serverClock.ts";
import { recoveryGuard } from "../recovery/sessionRecovery.ts";
import { abortReason, untilAborted } from "../scheduling/abortableDelay.ts";
import { belongToDifferentUsers } from "../tokens/accessToken.ts";
import { requestsGoThroughHost, getApiBaseUrl } from "./apiBaseUrl.ts";
import { isAppIndexPage, LegacyLoginDiscoveryUnavailable } from "./appIndexPage.ts";
import { ApiRequestError, hasErrorStatus, isRetryableError } from "./ApiRequestError.ts";
import { authRuntime, refreshAccessTokenOnce } from "./authRuntime.ts";
import { type ApiErrorBody, readErrorBody } from "./errorBody.ts";
import { apiErrorMessage, nonJsonResponseMessage, RATE_LIMITED_TEXT } from "./failureTexts.ts";
import { trackRequestKind } from "./requestTracker.ts";
import { responseText } from "./responseText.ts";
import { parseRetryAfter } from "./retryAfter.ts";
import { notifyTermsAcceptanceRequired } from "./termsEvent.ts";

export type HttpMethod = "GET" | "POST" | "PUT" | "PATCH" | "DELETE";

export type Transport = (
  address: string,
  request: {
    method: HttpMethod;
    headers: Headers;
    body: FormData | string;
    redirect: RequestRedirect;
    signal: AbortSignal;
  },
) => Promise<Response>;

export interface ApiRequestOptions {
  method?: HttpMethod;
  token?: string;
  /** A form goes as it is, anything else as JSON. */
  body?: FormData | object;
  headers?: Record<string, string>;
  signal?: AbortSignal;
  /** From the start until the body has been read. Zero means none. */
  timeoutMs?: number;
  retryOnUnauthorized?: boolean;
  responseType?: "json" | "blob";
  /** In place of `fetch`. */
  transport?: Transport;
}

export const DEFAULT_REQUEST_TIMEOUT_MS = 15_000;

const CANCELLED = "Request cancelled";

/** The one road to the server. An expired token is renewed and the request repeated, once; nothing else is retried. */
export async function apiRequest<Reply = unknown>(path: string, options: ApiRequestOptions = {}): Promise<Reply> {
  // After an empty base, "//host" and its disguises would carry the token to another origin.
  if (!/^\/(?![/\\\s])/.test(path)) throw new Error("An API path must begin with a single slash");
  const assertNoRecovery = recoveryGuard();
  try {
    return (await sendOnce(path, options, assertNoRecovery)) as Reply;
  } catch (error) {
    if (!options.token || options.retryOnUnauthorized === false || !hasErrorStatus(error, 401)) throw error;
    const token = await replacementFor(options.token, options.signal, assertNoRecovery);
    if (!token) throw error;
    assertNoRecovery();
    return (await sendOnce(path, { ...options, token }, assertNoRecovery)) as Reply;
  }
}

/** A newer token of the same user, or null when the refusal stands. */
async function replacementFor(refused: string, signal: AbortSignal | undefined, assertNoRecovery: () => void) {
  const runtime = authRuntime();
  if (!runtime) return null;
  // Somebody else may have signed in meanwhile, and nothing is ever repeated in their name.
  const ofSameUser = (token: string) => (belongToDifferentUsers(refused, token) ? null : token);
  const current = runtime.getAccessToken();
  if (current && current !== refused) return ofSameUser(current);
  try {
    return ofSameUser(await untilAborted(refreshAccessTokenOnce(), signal, CANCELLED));
  } catch (failure) {
    if (signal?.aborted) throw abortReason(signal, CANCELLED);
    if (isRetryableError(failure)) throw failure;
    assertNoRecovery();
    if (authRuntime() === runtime && runtime.getAccessToken() === refused) runtime.onAuthFailure?.(failure);
    return null;
  }
}

async function sendOnce(path: string, options: ApiRequestOptions, assertNoRecovery: () => void): Promise<unknown> {
  const { method = "GET", body, signal: callerSignal, timeoutMs = DEFAULT_REQUEST_TIMEOUT_MS } = options;
  const deadline = new AbortController();
  const timeOut = () => deadline.abort(new Error(`Request timed out after ${timeoutMs}ms`));
  const timer = timeoutMs > 0 ? setTimeout(timeOut, timeoutMs) : undefined;
  const signal = callerSignal ? AbortSignal.any([callerSignal, deadline.signal]) : deadline.signal;
  const assertWanted = () => {
    signal.throwIfAborted();
    assertNoRecovery();
  };
  const report = trackRequestKind(path, method);
  try {
    assertWanted();
    const response = await (options.transport ?? fetch)(getApiBaseUrl() + path, {
      method,
      headers: requestHeaders(options, timeoutMs),
      body: body instanceof FormData ? body : JSON.stringify(body),
      redirect: path.startsWith("/v1/auth/pairings") || path === DISCOVERY_PATH ? "error" : "follow",
      signal,
    });
    // Every start and every renewed token asks these, which no cache answers, and the host tells only their time.
    if (path.startsWith("/v1/auth/")) hearServerTime(response);
    assertWanted();
    const reply = await readReply(response, path, options, assertWanted);
    report("success");
    return reply;
  } catch (error) {
    report(callerSignal?.aborted ? "cancelled" : "failed");
    if (callerSignal?.aborted) throw abortReason(callerSignal, CANCELLED);
    throw deadline.signal.aborted ? new Error(`Request to ${path} timed out`) : error;
  } finally {
    clearTimeout(timer);
  }
}

function requestHeaders({ token, body, headers: extra = {} }: ApiRequestOptions, timeoutMs: number): Headers {
  const headers = new Headers();
  // A form brings its own content type, which names the boundary.
  if (!(body instanceof FormData)) headers.set("Content-Type", "application/json");
  if (token) headers.set("Authorization", `Bearer ${token}`);
  if (timeoutMs > DEFAULT_REQUEST_TIMEOUT_MS && requestsGoThroughHost()) {
    headers.set("X-Velmo-Bridge-Timeout-Ms", String(timeoutMs));
  }
  for (const [name, value] of Object.entries(extra)) headers.set(name, value);
  return headers;
}

async function readReply(response: Response, path: string, options: ApiRequestOptions, assertWanted: () => void) {
  if (!response.ok) {
    const body = await readErrorBody(response);
    assertWanted();
    const refusal = refusalOf(response, body, path);
    notifyTermsAcceptanceRequired(refusal.status, refusal.code);
    throw refusal;
  }
  const content = await (options.responseType === "blob" ? response.blob() : responseText(response));
  assertWanted();
  if (typeof content !== "string") return content;
  if (path === DISCOVERY_PATH && isAppIndexPage(response, content)) throw new LegacyLoginDiscoveryUnavailable();
  try {
    return JSON.parse(content || "{}") as unknown;
  } catch {
    throw new Error(nonJsonResponseMessage(path, content));
  }
}

function refusalOf({ status, headers }: Response, body: ApiErrorBody, path: string): ApiRequestError {
  const rateLimited = status === 429;
  return new ApiRequestError(
    status,
    body.code || (rateLimited ? "otp_resend_not_ready" : "request_failed"),
    rateLimited ? RATE_LIMITED_TEXT : apiErrorMessage(body, path, status),
    {
      retryAfterSeconds: parseRetryAfter(headers.get("Retry-After")) ?? body.retry_after_seconds,
      availableChannels: body.available_channels,
    },
  );
}
