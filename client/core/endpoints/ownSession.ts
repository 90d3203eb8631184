// Apart from signing in and from changing the profile, whose code a start does not load.
import type { OwnProfile, TokenPair } from "../../records/session.ts";
import { apiRequest } from "../requests/apiRequest.ts";

export function apiGetOwnProfile(token: string) {
  return apiRequest<OwnProfile>("/v1/profile/me", { token });
}

export function apiRefreshTokens(refreshToken: string) {
  // Sends the refresh token in the body and no access token, so the call does not depend on an
  // access token that is still valid.
  return apiRequest<TokenPair>("/v1/auth/refresh", { method: "POST", body: { refresh_token: refreshToken } });
}

export function apiLogout(refreshToken: string) {
  // Takes the refresh token too, not the access token.
  return apiRequest("/v1/auth/logout", { method: "POST", body: { refresh_token: refreshToken } });
}

export function apiRegisterDevice(token: string, device: { deviceId: string; platform: string; pushToken?: string }) {
  // Without a pushToken the device is registered by its id and platform alone.
  const body = { device_id: device.deviceId, platform: device.platform, push_token: device.pushToken };
  return apiRequest("/v1/auth/devices", { method: "POST", token, body });
}
