import { asRecord, isRecord } from "../../../shared/untrusted.ts";
import type { ImportAuthorMapping, ImportTopicMapping, TelegramImportJob } from "../../records/chatImport.ts";
import { knowFields, listOf, number, recordOf } from "../../records/soundRecords.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { postForm } from "./postForm.ts";
import { formOf, formQuery, route } from "./wire.ts";
import { withFields } from "./withFields.ts";

const COUNTS =
  "chats topics authors messages media imported_messages duplicate_messages restored_messages backfilled_media " +
  "skipped_messages failed_messages rolled_back_messages rolled_back_media";
knowFields("imports", listOf(recordOf("id counts")));
knowFields("counts", (value) => {
  const numbers = COUNTS.split(" ").map((name) => [name, number(asRecord(value)[name]) ?? 0]);
  return isRecord(value) ? { ...value, ...Object.fromEntries(numbers) } : undefined;
});

/** The target is a conversation, or for a forum a folder of a space. */
export interface ChatImportUpload {
  file: File;
  targetConversationId?: string;
  targetSpaceId?: string;
  targetSpaceFolderId?: string;
}

export const CHAT_IMPORT_UPLOAD_TIMEOUT_MS = 20 * 60_000;

const IMPORT_STEP_TIMEOUT_MS = 60_000;

/** Only analyses the archive. Nothing is imported before `apiConfirmChatImport`. */
export function apiUploadChatImportPreview(token: string, upload: ChatImportUpload, signal?: AbortSignal) {
  return postForm<TelegramImportJob>("/v1/imports/telegram/preview", {
    token,
    form: formOf({
      file: upload.file,
      target_conversation_id: upload.targetConversationId || undefined,
      target_space_id: upload.targetSpaceId || undefined,
      target_space_folder_id: upload.targetSpaceFolderId || undefined,
    }),
    signal,
    timeoutMs: CHAT_IMPORT_UPLOAD_TIMEOUT_MS,
  }).then(withFields("counts"));
}

export function apiGetChatImport(token: string, importId: string) {
  return apiRequest<TelegramImportJob>(route`/v1/imports/telegram/${importId}`, { token }).then(withFields("counts"));
}

export function apiListChatImports(token: string, conversationId: string) {
  const path = `/v1/imports/telegram${formQuery({ target_conversation_id: conversationId })}`;
  return apiRequest<{ imports?: TelegramImportJob[] }>(path, { token });
}

export function apiConfirmChatImport(
  token: string,
  importId: string,
  mappings: { authors?: readonly ImportAuthorMapping[]; topics?: readonly ImportTopicMapping[] } = {},
) {
  return runStep<TelegramImportJob>(token, importId, "confirm", mappings).then(withFields("counts"));
}

export function apiCancelChatImport(token: string, importId: string) {
  return runStep(token, importId, "cancel");
}

export function apiRollbackChatImport(
  token: string,
  importId: string,
  options: { cleanupEmptyImportChats?: boolean } = {},
) {
  const body = { cleanup_empty_import_chats: Boolean(options.cleanupEmptyImportChats) };
  return runStep<TelegramImportJob>(token, importId, "rollback", body).then(withFields("counts"));
}

function runStep<Reply>(token: string, importId: string, step: "confirm" | "cancel" | "rollback", body?: object) {
  const path = route`/v1/imports/telegram/${importId}/${step}`;
  return apiRequest<Reply>(path, { method: "POST", token, body, timeoutMs: IMPORT_STEP_TIMEOUT_MS });
}
