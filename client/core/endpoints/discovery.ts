import { DISCOVERY_PATH } from "../../../shared/servers/discovery.ts";
import type { ServerDiscovery } from "../../records/serverDiscovery.ts";
import { apiRequest } from "../requests/apiRequest.ts";

/** The document is to be trusted only after `parseServerDiscovery`. */
export function apiGetServerDiscovery(signal?: AbortSignal) {
  const headers = { "Cache-Control": "no-store" };
  return apiRequest<ServerDiscovery>(DISCOVERY_PATH, { headers, signal, timeoutMs: 10_000 });
}

export function apiDiscoverServer() {
  return apiGetServerDiscovery();
}
