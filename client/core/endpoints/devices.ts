import type { SignedInDevice } from "../../records/account.ts";
import type { CurrentDevice } from "../../records/session.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { route } from "./wire.ts";

export function apiListDevices(token: string) {
  return apiRequest<{ devices?: SignedInDevice[] }>("/v1/auth/devices", { token });
}

/** Signs that device out. */
export function apiRevokeDeviceSessions(token: string, deviceId: string) {
  return apiRequest(route`/v1/auth/devices/${deviceId}/sessions`, { method: "DELETE", token });
}

export function apiUpdateDeviceAppearance(token: string, { appearance, light_theme }: CurrentDevice) {
  const body = { appearance, light_theme };
  return apiRequest<{ current_device?: CurrentDevice }>("/v1/auth/devices/me", { method: "PUT", token, body });
}
