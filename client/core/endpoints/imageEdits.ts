/*
 * Starts AI jobs that edit or generate a picture in a conversation, looks them up and fetches the
 * finished picture. Both ways of starting put the request into one JSON metadata field and go
 * through startJob, which posts a form. The job is then found by its own id or by the request id,
 * and its result is downloaded with a plain fetch and returned as a File once its media type and
 * size have passed the checks here.
 */
import type { ImageEditCapabilities, ImageEditJob } from "../../records/imageEdit.ts";
import { recoveryGuard } from "../recovery/sessionRecovery.ts";
import { getApiBaseUrl } from "../requests/apiBaseUrl.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { mediaTypeOf } from "../requests/appIndexPage.ts";
import { formOf, postForm, query, route } from "./wire.ts";

export interface ImageJobRequest {
  conversationId: string;
  requestId: string;
  attachmentId: string;
  sourceRevision: string;
  billingSpaceId: string;
  /** Only for a picture of a message that is being edited. */
  messageId?: string;
  prompt: string;
}

const MAX_RESULT_BYTES = 20 * 1024 * 1024;

/**
 * Doubles as the list of accepted result types: a type without an entry is refused, so a new
 * format needs one before it can be opened.
 */
const RESULT_EXTENSIONS = new Map([
  ["image/png", "png"],
  ["image/jpeg", "jpg"],
  ["image/webp", "webp"],
]);

export function apiGetImageEditCapabilities(token: string, conversationId: string, messageId?: string) {
  const path = `${jobsPath(conversationId)}/capabilities${query({ message_id: messageId || undefined })}`;
  return apiRequest<ImageEditCapabilities>(path, { token });
}

export function apiRequestImageEdit(token: string, request: ImageJobRequest, image: Blob) {
  const metadata = JSON.stringify(jobFields(request));
  return startJob(token, request.conversationId, formOf({ image, metadata }));
}

export function apiRequestImageGeneration(token: string, request: ImageJobRequest) {
  // message_id comes after the spread so that it overrides the one from jobFields; JSON.stringify
  // then leaves the undefined key out.
  const metadata = JSON.stringify({ generate: true, ...jobFields(request), message_id: undefined });
  return startJob(token, request.conversationId, formOf({ metadata }));
}

/** A client that never got the job's id finds the job by the id of its request. */
export function apiGetImageEditJob(token: string, job: { conversationId: string; jobId?: string; requestId: string }) {
  const suffix = job.jobId ? route`/${job.jobId}` : route`/request/${job.requestId}`;
  return apiRequest<ImageEditJob>(jobsPath(job.conversationId) + suffix, { token });
}

export async function apiGetImageEditResult(token: string, conversationId: string, jobId: string): Promise<File> {
  // Taken before the request and checked after each await, so that a session recovery in the
  // meantime stops the result from being handed over.
  const assertNoRecovery = recoveryGuard();
  const response = await fetch(getApiBaseUrl() + jobsPath(conversationId) + route`/${jobId}/result`, {
    headers: { Authorization: `Bearer ${token}` },
    cache: "no-store",
  });
  assertNoRecovery();
  if (!response.ok) throw new Error("Не удалось получить результат. Проверьте соединение и попробуйте снова.");
  const picture = await response.blob();
  assertNoRecovery();
  const type = mediaTypeOf(response);
  const extension = RESULT_EXTENSIONS.get(type);
  // Exactly 20 MiB, 20,971,520 bytes, still passes; the size is checked once the whole body has
  // been read.
  if (!extension || picture.size > MAX_RESULT_BYTES) throw new Error("Не удалось открыть результат модели.");
  // The type comes from the response, not from the blob: job j1 with image/jpeg becomes ai-j1.jpg.
  return new File([picture], `ai-${jobId}.${extension}`, { type });
}

/** A job costs tokens, so its request is never repeated unasked. */
function startJob(token: string, conversationId: string, form: FormData) {
  return postForm<ImageEditJob>(jobsPath(conversationId), {
    token,
    form,
    timeoutMs: 60_000,
    retryOnUnauthorized: false,
  });
}

function jobFields(request: ImageJobRequest) {
  return {
    request_id: request.requestId,
    attachment_id: request.attachmentId,
    source_revision: request.sourceRevision,
    billing_space_id: request.billingSpaceId,
    message_id: request.messageId,
    prompt: request.prompt,
  };
}

function jobsPath(conversationId: string): string {
  return route`/v1/conversations/${conversationId}/image-edits`;
}
