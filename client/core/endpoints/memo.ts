/*
 * Reads and changes the memo of a conversation. Saving, ticking a checklist line, changing access,
 * enriching and appending each answer with a MemoOperation and carry a request id from the caller;
 * operations can then be listed, and retried by their own id. Saves and checklist ticks also name
 * the revision they are based on, so the caller has to know it beforehand.
 */
import type { ConversationMemo, MemoAccessScope, MemoEnrichTarget, MemoOperation } from "../../records/memo.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { route } from "./wire.ts";

/**
 * Five minutes, or 300,000 ms. Only enrichment gets this limit; the other memo calls leave the
 * timeout to apiRequest.
 */
export const MEMO_ENRICH_TIMEOUT_MS = 5 * 60_000;

export function apiGetMemo(token: string, conversationId: string) {
  return apiRequest<ConversationMemo>(memoPath(conversationId), { token });
}

export function apiSaveMemo(
  token: string,
  conversationId: string,
  markdown: string,
  baseRevision: number,
  clientRequestId: string,
) {
  const body = { markdown, base_revision: baseRevision, client_request_id: clientRequestId };
  return apiRequest<MemoOperation>(memoPath(conversationId), { method: "PUT", token, body });
}

export function apiToggleMemoChecklistLine(
  token: string,
  conversationId: string,
  lineIndex: number,
  checked: boolean,
  baseRevision: number,
  clientRequestId: string,
) {
  // The line is named by its index alone, which has a meaning only within one text of the memo, so
  // lineIndex and baseRevision must come from the same read.
  const body = { line_index: lineIndex, checked, base_revision: baseRevision, client_request_id: clientRequestId };
  return apiRequest<MemoOperation>(`${memoPath(conversationId)}/checklist-line`, { method: "PATCH", token, body });
}

export function apiSetMemoAccess(
  token: string,
  conversationId: string,
  scope: MemoAccessScope,
  clientRequestId: string,
) {
  const body = { access_scope: scope, client_request_id: clientRequestId };
  return apiRequest<MemoOperation>(`${memoPath(conversationId)}/access`, { method: "PATCH", token, body });
}

/** Has the AI work the messages into the memo. */
export function apiEnrichMemo(
  token: string,
  conversationId: string,
  target: MemoEnrichTarget,
  messageIds: readonly string[],
  selectedText: string | undefined,
  sectionTitle: string | undefined,
  clientRequestId: string,
) {
  // Selected text and section title are trimmed, and what is left empty becomes undefined: a title
  // of two spaces counts as no title.
  return apiRequest<MemoOperation>(`${memoPath(conversationId)}/enrich`, {
    method: "POST",
    token,
    body: {
      target,
      message_ids: messageIds,
      selected_text: selectedText?.trim() || undefined,
      section_title: sectionTitle?.trim() || undefined,
      client_request_id: clientRequestId,
    },
    timeoutMs: MEMO_ENRICH_TIMEOUT_MS,
  });
}

export function apiAppendToMemo(
  token: string,
  conversationId: string,
  sectionTitle: string,
  messageIds: readonly string[],
  selectedText: string | undefined,
  clientRequestId: string,
) {
  // Unlike in enrichment, the section title is required and goes out untrimmed.
  return apiRequest<MemoOperation>(`${memoPath(conversationId)}/append`, {
    method: "POST",
    token,
    body: {
      section_title: sectionTitle,
      message_ids: messageIds,
      selected_text: selectedText?.trim() || undefined,
      client_request_id: clientRequestId,
    },
  });
}

/** The unfinished and the failed ones. */
export function apiListMemoOperations(token: string, conversationId: string) {
  return apiRequest<{ operations?: MemoOperation[] }>(`${memoPath(conversationId)}/operations`, { token });
}

export function apiRetryMemoOperation(token: string, conversationId: string, operationId: string) {
  // Sends no body and no new request id: the path alone names the operation to repeat.
  const path = memoPath(conversationId) + route`/operations/${operationId}/retry`;
  return apiRequest<MemoOperation>(path, { method: "POST", token });
}

function memoPath(conversationId: string): string {
  return route`/v1/conversations/${conversationId}/memo`;
}
