/*
 * Fetches the current terms policy and records that the user accepted one. The accepted version
 * comes from the caller and is not looked up here, so it must be the edition the user was shown.
 */
import type { TermsPolicy } from "../../records/session.ts";
import { apiRequest } from "../requests/apiRequest.ts";

/** Fails with the code "terms_version_outdated" when a newer edition has appeared. */
export function apiAcceptPolicies(
  token: string,
  { termsVersion, clientPlatform, appVersion }: { termsVersion: string; clientPlatform: string; appVersion: string },
) {
  const body = { terms_version: termsVersion, client_platform: clientPlatform, app_version: appVersion };
  return apiRequest<TermsPolicy>("/v1/policies/accept", { method: "POST", token, body });
}

export function apiGetCurrentPolicies(token: string) {
  return apiRequest<TermsPolicy>("/v1/policies/current", { token });
}
