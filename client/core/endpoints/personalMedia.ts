/*
 * Reads, replaces and resets two personal settings, the workspace background and the call
 * ringtone. Both follow one pattern: a single path takes GET, PUT and DELETE and answers each with
 * the same type of record, while the file itself is fetched separately by its id as a Blob. The
 * two uploads share their options through the upload helper, and a caller can cancel any of the
 * calls with an AbortSignal.
 */
import type { CallRingtone, WorkspaceBackground } from "../../records/session.ts";
import { apiRequest, type ApiRequestOptions } from "../requests/apiRequest.ts";
import { FILE_UPLOAD_TIMEOUT_MS, formOf, route } from "./wire.ts";

const BACKGROUND = "/v1/profile/me/workspace-background";
const RINGTONE = "/v1/profile/me/ringtone";

export function apiGetWorkspaceBackground(token: string, signal?: AbortSignal) {
  return apiRequest<WorkspaceBackground>(BACKGROUND, { token, signal });
}

export function apiUploadWorkspaceBackground(token: string, file: File, signal?: AbortSignal) {
  // The form field has to be called background here and ringtone in the other upload; the options
  // are otherwise the same.
  return apiRequest<WorkspaceBackground>(BACKGROUND, upload(token, formOf({ background: file }), signal));
}

export function apiResetWorkspaceBackground(token: string, signal?: AbortSignal) {
  return apiRequest<WorkspaceBackground>(BACKGROUND, { method: "DELETE", token, signal });
}

export function apiGetWorkspaceBackgroundImage(token: string, imageId: string, signal?: AbortSignal) {
  // Asks for a blob because the answer is the picture itself, not a record.
  return apiRequest<Blob>(BACKGROUND + route`/assets/${imageId}`, { token, signal, responseType: "blob" });
}

export function apiGetRingtone(token: string, signal?: AbortSignal) {
  return apiRequest<CallRingtone>(RINGTONE, { token, signal });
}

export function apiUploadRingtone(token: string, file: File, signal?: AbortSignal) {
  return apiRequest<CallRingtone>(RINGTONE, upload(token, formOf({ ringtone: file }), signal));
}

export function apiResetRingtone(token: string, signal?: AbortSignal) {
  return apiRequest<CallRingtone>(RINGTONE, { method: "DELETE", token, signal });
}

export function apiGetRingtoneAudio(token: string, audioId: string, signal?: AbortSignal) {
  return apiRequest<Blob>(RINGTONE + route`/assets/${audioId}`, { token, signal, responseType: "blob" });
}

/**
 * Only builds the options; the caller passes them to apiRequest with its own path. The timeout is
 * the one for file uploads.
 */
function upload(token: string, body: FormData, signal?: AbortSignal): ApiRequestOptions {
  return { method: "PUT", token, body, signal, timeoutMs: FILE_UPLOAD_TIMEOUT_MS };
}
