import type {
  ImportAuthorMapping,
  ImportTopicMapping,
  TelegramImportCounts,
  TelegramImportJob,
} from "../../records/chatImport.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { formOf, formQuery, postForm, route } from "./wire.ts";

/** The target is a conversation, or for a forum a folder of a space. */
export interface ChatImportUpload {
  file: File;
  targetConversationId?: string;
  targetSpaceId?: string;
  targetSpaceFolderId?: string;
}

export const CHAT_IMPORT_UPLOAD_TIMEOUT_MS = 20 * 60_000;

const IMPORT_STEP_TIMEOUT_MS = 60_000;

/** A server may leave out what is zero. */
const NO_COUNTS: TelegramImportCounts = {
  chats: 0,
  topics: 0,
  authors: 0,
  messages: 0,
  media: 0,
  imported_messages: 0,
  duplicate_messages: 0,
  restored_messages: 0,
  backfilled_media: 0,
  skipped_messages: 0,
  failed_messages: 0,
  rolled_back_messages: 0,
  rolled_back_media: 0,
};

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
  }).then(withAllCounts);
}

export function apiGetChatImport(token: string, importId: string) {
  return apiRequest<TelegramImportJob>(route`/v1/imports/telegram/${importId}`, { token }).then(withAllCounts);
}

export function apiListChatImports(token: string, conversationId: string) {
  const path = `/v1/imports/telegram${formQuery({ target_conversation_id: conversationId })}`;
  return apiRequest<{ imports?: TelegramImportJob[] }>(path, { token }).then(({ imports = [] }) => ({
    imports: imports.map(withAllCounts),
  }));
}

export function apiConfirmChatImport(
  token: string,
  importId: string,
  mappings: { authors?: readonly ImportAuthorMapping[]; topics?: readonly ImportTopicMapping[] } = {},
) {
  return runStep<TelegramImportJob>(token, importId, "confirm", mappings).then(withAllCounts);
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
  return runStep<TelegramImportJob>(token, importId, "rollback", body).then(withAllCounts);
}

function withAllCounts(job: TelegramImportJob): TelegramImportJob {
  return { ...job, counts: { ...NO_COUNTS, ...job.counts } };
}

function runStep<Reply>(token: string, importId: string, step: "confirm" | "cancel" | "rollback", body?: object) {
  const path = route`/v1/imports/telegram/${importId}/${step}`;
  return apiRequest<Reply>(path, { method: "POST", token, body, timeoutMs: IMPORT_STEP_TIMEOUT_MS });
}
