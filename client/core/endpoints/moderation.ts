/*
 * Files reports, handles reports and user statuses under /v1/moderation, and keeps the user's own
 * list of blocks. Each function makes a single apiRequest, and apiGetOwnModeration asks whether
 * the user is an operator. Where the input is in camelCase, it is renamed to the snake_case names
 * of the request.
 */
import type {
  ModerationAction,
  ModerationReport,
  ReportReason,
  ReportStatus,
  UserBlock,
} from "../../records/moderation.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { formQuery, query, route } from "./wire.ts";

export interface ReportInput {
  targetType: "message" | "user";
  targetId: string;
  reason: ReportReason;
  details?: string;
  clientRequestId: string;
}

/**
 * status and reason may be an empty string as well as missing, and targetIsAI may be true, false
 * or missing; all three go to formQuery unchanged.
 */
export interface ReportFilter {
  status?: ReportStatus | "";
  reason?: ReportReason | "";
  targetIsAI?: boolean;
}

export function apiCreateReport(
  token: string,
  { targetType, targetId, reason, details, clientRequestId }: ReportInput,
) {
  const body = { target_type: targetType, target_id: targetId, reason, details, client_request_id: clientRequestId };
  return apiRequest("/v1/reports", { method: "POST", token, body });
}

export function apiGetOwnModeration(token: string) {
  return apiRequest<{ is_operator?: boolean }>("/v1/moderation/me", { token });
}

export function apiListModerationReports(token: string, { status, reason, targetIsAI }: ReportFilter = {}) {
  const path = `/v1/moderation/reports${formQuery({ status, reason, target_is_ai: targetIsAI })}`;
  return apiRequest<{ reports?: ModerationReport[] }>(path, { token });
}

export function apiUpdateModerationReport(token: string, reportId: string, change: { action: ModerationAction }) {
  // The change is sent as it stands, so its keys must already be the names used in the request.
  return apiRequest(route`/v1/moderation/reports/${reportId}`, { method: "PATCH", token, body: change });
}

export function apiSetModerationUserStatus(token: string, userId: string, status: string, reason: string) {
  return apiRequest(route`/v1/moderation/users/${userId}/status`, { method: "PUT", token, body: { status, reason } });
}

export function apiBlockUser(token: string, userId: string) {
  // The path names the user, so no body is needed; DELETE on the same path lifts the block.
  return apiRequest(route`/v1/user-blocks/${userId}`, { method: "PUT", token });
}

export function apiUnblockUser(token: string, userId: string) {
  return apiRequest(route`/v1/user-blocks/${userId}`, { method: "DELETE", token });
}

export function apiListUserBlocks(token: string, cursor?: string) {
  // An empty cursor is turned into undefined, so both mean the start of the list.
  const path = `/v1/user-blocks${query({ cursor: cursor || undefined })}`;
  return apiRequest<{ blocks?: UserBlock[]; next_cursor?: string }>(path, { token });
}
