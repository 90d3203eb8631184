import type { CallConfig } from "../../records/call.ts";
import { CachedConfigRead } from "../coalescing/CachedConfigRead.ts";
import { getSessionRecoveryGeneration } from "../recovery/sessionRecovery.ts";
import { getApiBaseUrl } from "../requests/apiBaseUrl.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { hasErrorStatus } from "../requests/ApiRequestError.ts";
import { onAuthRuntimeChange } from "../requests/authRuntime.ts";

interface CallConfigReply {
  config: CallConfig;
}

const callConfigCache = new CachedConfigRead<CallConfigReply>();
onAuthRuntimeChange(() => callConfigCache.clear());

/** Background readers share this read, and must not set off a token renewal: so the first try never renews. */
export async function getCallConfig(
  token: string,
  signal?: AbortSignal,
  { renewOn401 = false, afresh = false } = {},
): Promise<CallConfigReply> {
  const currentKey = () => JSON.stringify([getApiBaseUrl(), getSessionRecoveryGeneration(), token]);
  const key = currentKey();
  const request = (retryOnUnauthorized: boolean) => (shared: AbortSignal) =>
    apiRequest<CallConfigReply>("/v1/calls/config", { token, signal: shared, timeoutMs: 5000, retryOnUnauthorized });
  try {
    return await callConfigCache.read(key, request(false), signal, afresh);
  } catch (error) {
    if (!renewOn401 || !hasErrorStatus(error, 401) || currentKey() !== key) throw error;
    return callConfigCache.read(key, request(true), signal, true);
  }
}

/** `afresh` asks again even just after a failure. */
export function getCallConfigWithRetry(token: string, signal?: AbortSignal, afresh = false): Promise<CallConfigReply> {
  return getCallConfig(token, signal, { renewOn401: true, afresh });
}

/** Past the cache, for a check of the network: a remembered answer says nothing of whether the service answers now. */
export function probeCallConfig(token: string, signal: AbortSignal): Promise<CallConfigReply> {
  return apiRequest<CallConfigReply>("/v1/calls/config", { token, signal, timeoutMs: 5000 });
}
