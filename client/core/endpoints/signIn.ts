import type { ServerRecord } from "../../../shared/desktop/bridge.ts";
import type { JsonRecord } from "../../records/json.ts";
import type { AuthenticatorChallenge, AuthReply, OtpChallenge, TokenPair } from "../../records/session.ts";
import { desktopBridge } from "../desktop/bridge.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { ApiRequestError } from "../requests/ApiRequestError.ts";
import { route } from "./wire.ts";

interface CodeAnswer {
  code: string;
  deviceId: string;
  platform: string;
}

const PAIRING_OPERATIONS = ["create", "resolve", "claim", "status", "approve", "reject", "cancel", "redeem"] as const;

export type PairingOperation = (typeof PAIRING_OPERATIONS)[number];

export async function apiRequestPhoneOtp(
  phoneE164: string,
  inviteCode?: string,
  channel?: string,
  { allowConferenceSignup }: { allowConferenceSignup?: boolean } = {},
) {
  if (!(await serverAllowsMethod("phone_otp"))) throw methodDisabled("auth_method_disabled");
  return apiRequest<OtpChallenge>("/v1/auth/request-otp", {
    method: "POST",
    body: { phone_e164: phoneE164, invite_code: inviteCode, channel, allow_conference_signup: allowConferenceSignup },
  });
}

/** With `loginOnly` it asks whether the number has an authenticator, and sets none up. */
export async function apiRequestAuthenticatorLogin(
  phoneE164: string,
  inviteCode?: string,
  { allowConferenceSignup, loginOnly }: { allowConferenceSignup?: boolean; loginOnly?: boolean } = {},
) {
  // The server's own code for "no authenticator", so that the sign-in goes on to the phone code.
  if (!(await serverAllowsMethod("authenticator"))) throw methodDisabled("authenticator_not_enabled");
  return apiRequest<AuthenticatorChallenge>("/v1/auth/request-authenticator", {
    method: "POST",
    body: {
      phone_e164: phoneE164,
      invite_code: inviteCode,
      allow_conference_signup: allowConferenceSignup,
      login_only: loginOnly,
    },
  });
}

export function apiVerifyOtp({ requestId, code, deviceId, platform }: CodeAnswer & { requestId: string }) {
  const body = { request_id: requestId, code, device_id: deviceId, platform };
  return apiRequest<AuthReply>("/v1/auth/verify-otp", { method: "POST", body });
}

export function apiVerifyAuthenticator(answer: CodeAnswer & { enrollmentId?: string; challengeId?: string }) {
  return apiRequest<AuthReply>("/v1/auth/verify-authenticator", {
    method: "POST",
    body: {
      enrollment_id: answer.enrollmentId,
      challenge_id: answer.challengeId,
      code: answer.code,
      device_id: answer.deviceId,
      platform: answer.platform,
    },
  });
}

export function apiResendOtp(requestId: string, channel?: string) {
  return apiRequest<OtpChallenge>("/v1/auth/resend-otp", { method: "POST", body: { request_id: requestId, channel } });
}

export function apiJoinWaitlist(phoneE164: string) {
  return apiRequest("/v1/auth/waitlist", { method: "POST", body: { phone_e164: phoneE164 } });
}

/** Only the device that is signed in already passes a token. */
export async function apiPairingOperation<Reply = JsonRecord>(
  operation: PairingOperation,
  pairingId: string | undefined,
  body: object,
  token?: string,
): Promise<Reply> {
  if (!PAIRING_OPERATIONS.includes(operation)) throw new Error("Invalid pairing operation");
  const path = pairingPath(operation, pairingId ?? "");
  return apiRequest<Reply>(path, {
    method: "POST",
    token,
    body,
    timeoutMs: 10_000,
    retryOnUnauthorized: false,
  });
}

export function apiRefreshTokens(refreshToken: string) {
  return apiRequest<TokenPair>("/v1/auth/refresh", { method: "POST", body: { refresh_token: refreshToken } });
}

export function apiLogout(refreshToken: string) {
  return apiRequest("/v1/auth/logout", { method: "POST", body: { refresh_token: refreshToken } });
}

export function apiRegisterDevice(token: string, device: { deviceId: string; platform: string; pushToken?: string }) {
  const body = { device_id: device.deviceId, platform: device.platform, push_token: device.pushToken };
  return apiRequest("/v1/auth/devices", { method: "POST", token, body });
}

/** A browser, and the host on its default server, leave the decision to the server. */
export async function serverAllowsMethod(method: "phone_otp" | "authenticator"): Promise<boolean> {
  return recordAllowsMethod((await desktopBridge()?.getServers?.())?.active, method);
}

export function recordAllowsMethod(server: ServerRecord | null | undefined, method: "phone_otp" | "authenticator") {
  return !server || (server.ssoPolicy === "optional" && server.methods.includes(method));
}

function methodDisabled(code: string): ApiRequestError {
  return new ApiRequestError(403, code, "Этот способ входа отключён на выбранном сервере.");
}

function pairingPath(operation: PairingOperation, pairingId: string): string {
  if (operation === "create") return "/v1/auth/pairings";
  if (operation === "resolve") return "/v1/auth/pairings/resolve";
  return route`/v1/auth/pairings/${pairingId}/${operation}`;
}
