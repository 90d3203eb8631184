import type { AttachmentPreview } from "../../records/message.ts";
import type {
  PreviewSearchPage,
  PreviewSearchRequest,
  PreviewTextRun,
  PreviewTile,
  SecurePreviewManifest,
} from "../../records/securePreview.ts";
import { recoveryGuard } from "../recovery/sessionRecovery.ts";
import { getApiBaseUrl } from "../requests/apiBaseUrl.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { mediaTypeOf } from "../requests/appIndexPage.ts";
import { route } from "./wire.ts";

const MAX_PREVIEW_IMAGE_BYTES = 32 * 1024 * 1024;
const RECAP_TIMEOUT_MS = 5000;

export function apiGetSecurePreview(token: string, attachmentId: string) {
  return apiRequest<AttachmentPreview>(route`/v1/attachments/${attachmentId}/preview`, { token });
}

export async function apiGetSecurePreviewDocument(token: string, endpoint: string) {
  assertSecurePreviewPath(endpoint);
  return apiRequest<SecurePreviewManifest>(endpoint, { token });
}

export async function apiGetSecurePreviewPage(token: string, endpoint: string) {
  assertSecurePreviewPath(endpoint);
  return apiRequest<{ runs?: PreviewTextRun[] }>(endpoint, { token });
}

export async function apiPostSecurePreview(
  token: string,
  endpoint: string,
  body: PreviewSearchRequest,
  signal?: AbortSignal,
) {
  assertSecurePreviewPath(endpoint);
  return apiRequest<PreviewSearchPage>(endpoint, { method: "POST", token, body, signal });
}

export async function apiGetSecurePreviewWindow(
  token: string,
  endpoint: string,
  rowStart: number,
  columnStart: number,
) {
  assertSecurePreviewPath(endpoint);
  const path = `${endpoint}${endpoint.includes("?") ? "&" : "?"}row_start=${rowStart}&column_start=${columnStart}`;
  return apiRequest<PreviewTile>(path, { token });
}

export async function apiGetSecurePreviewImage(token: string, endpoint: string, signal?: AbortSignal): Promise<Blob> {
  const assertNoRecovery = recoveryGuard();
  assertSecurePreviewPath(endpoint);
  const response = await fetch(getApiBaseUrl() + endpoint, {
    headers: { Authorization: `Bearer ${token}` },
    signal,
  });
  assertNoRecovery();
  if (!response.ok) throw new Error(`Secure preview image request failed (${response.status})`);
  if (mediaTypeOf(response) !== "image/png") throw new Error("Secure preview returned an unexpected image type");
  const image = await response.blob();
  assertNoRecovery();
  if (image.size === 0 || image.size > MAX_PREVIEW_IMAGE_BYTES) {
    throw new Error("Secure preview image exceeds client limits");
  }
  return image;
}

/** The reply is unchecked. Any Markdown file may be asked about; the server answers 404 unless it is a recap. */
export function apiGetRecap(token: string, attachmentId: string, signal?: AbortSignal) {
  return apiRequest(route`/v1/attachments/${attachmentId}/recap`, { token, signal, timeoutMs: RECAP_TIMEOUT_MS });
}

/** Restarts the AI recap of a meeting's recording. */
export function apiRetryRecap(token: string, attachmentId: string) {
  return apiRequest(route`/v1/attachments/${attachmentId}/recap/retry`, { method: "POST", token });
}

/** Endpoints come from a document made of a stranger's file, and are called with the user's token. */
export function assertSecurePreviewPath(endpoint: string): void {
  const path = endpoint.replace(/[?#].*/s, "");
  const isPreview = path.startsWith("/v1/attachments/") && path.includes("/preview/") && endpoint.includes("revision=");
  // The URL parser drops tabs and line ends, reads a backslash as a slash and resolves dot segments.
  const leadsElsewhere = /[\\\s]|\/(\.|%2e){1,2}(\/|$)/i.test(path);
  if (!isPreview || leadsElsewhere) throw new Error("Invalid secure preview endpoint");
}
