import type { BridgeProvider, BridgeRecord, ServiceBridge } from "../../records/serviceBridge.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { putPhoto } from "./putPhoto.ts";
import { route } from "./wire.ts";

export interface BridgeSettings extends Partial<
  Pick<ServiceBridge, "title" | "provider_bot_id" | "config" | "routing_mode" | "default_space_folder_id">
> {
  /** Secrets that are not named keep their stored values. */
  secret_values?: Record<string, string>;
}

export function apiListBridges(token: string, spaceId: string) {
  return apiRequest<{ bridges?: ServiceBridge[] }>(route`/v1/spaces/${spaceId}/bridges`, { token });
}

export function apiCreateBridge(token: string, spaceId: string, bridge: BridgeSettings & { provider: BridgeProvider }) {
  return apiRequest<BridgeRecord>(route`/v1/spaces/${spaceId}/bridges`, { method: "POST", token, body: bridge });
}

export function apiUpdateBridge(token: string, spaceId: string, bridgeId: string, settings: BridgeSettings) {
  const path = route`/v1/spaces/${spaceId}/bridges/${bridgeId}`;
  return apiRequest<BridgeRecord>(path, { method: "PATCH", token, body: settings });
}

export function apiRotateBridgeToken(token: string, spaceId: string, bridgeId: string) {
  const path = route`/v1/spaces/${spaceId}/bridges/${bridgeId}/rotate-token`;
  return apiRequest<BridgeRecord>(path, { method: "POST", token });
}

export function apiUploadBridgePhoto(token: string, spaceId: string, bridgeId: string, file: File) {
  return putPhoto<BridgeRecord>(route`/v1/spaces/${spaceId}/bridges/${bridgeId}/photo`, token, file);
}

export function apiDeleteBridge(token: string, spaceId: string, bridgeId: string) {
  return apiRequest(route`/v1/spaces/${spaceId}/bridges/${bridgeId}`, { method: "DELETE", token });
}
