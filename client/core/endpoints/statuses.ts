/*
 * Reads, sets and clears the user's own status, and reads the statuses of many users in one
 * request. Each reply has its statuses passed through soundStatus or soundStatuses before the
 * caller gets it, while its other fields stay as they came.
 */
import type { AvailabilityKind, OwnStatusReply, PeerStatusBatch } from "../../records/status.ts";
import { soundStatus, soundStatuses } from "../../records/soundRecords.ts";
import { apiRequest } from "../requests/apiRequest.ts";

export interface OwnStatusInput {
  kind: AvailabilityKind;
  message?: string;
  expiresAt?: string;
  timeZone?: string;
}

export function apiGetOwnStatus(token: string) {
  return apiRequest<OwnStatusReply>("/v1/profile/me/status", { token }).then(withSoundStatus);
}

export function apiSetOwnStatus(token: string, { kind, message, expiresAt, timeZone }: OwnStatusInput) {
  // A field the caller omits is undefined and drops out of the JSON, so it is not sent as null.
  const body = { kind, message, expires_at: expiresAt, time_zone: timeZone };
  return apiRequest<OwnStatusReply>("/v1/profile/me/status", { method: "PUT", token, body }).then(withSoundStatus);
}

export function apiClearOwnStatus(token: string) {
  return apiRequest<OwnStatusReply>("/v1/profile/me/status", { method: "DELETE", token }).then(withSoundStatus);
}

export async function apiGetUserStatuses(token: string, userIds: readonly string[], signal?: AbortSignal) {
  const body = { user_ids: userIds };
  const batch = await apiRequest<PeerStatusBatch>("/v1/user-statuses/batch", { method: "POST", token, body, signal });
  return { ...batch, statuses: soundStatuses(batch.statuses) };
}

function withSoundStatus(reply: OwnStatusReply): OwnStatusReply {
  // The spread comes first, so that the checked status replaces the raw one.
  return { ...reply, status: soundStatus(reply.status) };
}
