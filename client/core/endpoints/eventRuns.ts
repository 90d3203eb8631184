import type {
  CompiledWorkflow,
  EventRecipient,
  EventRun,
  RecipientImportResult,
  WorkflowGraph,
} from "../../records/eventRun.ts";
import type { JsonRecord } from "../../records/json.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { FILE_UPLOAD_TIMEOUT_MS, formOf, postForm, query, route } from "./wire.ts";

const WORKFLOW_TIMEOUT_MS = 90_000;

/** Creates the chat's run when there is none. */
export function apiCreateEventRunFromConversation(
  token: string,
  conversationId: string,
  organizer: { space_id?: string; virtual_user_id?: string } = {},
) {
  const path = route`/v1/event-runs/from-conversation/${conversationId}`;
  return apiRequest<EventRun>(path, { method: "POST", token, body: organizer });
}

export function apiSetEventRunNotes(token: string, runId: string, notes: string) {
  return apiRequest<EventRun>(route`/v1/event-runs/${runId}/notes`, { method: "PATCH", token, body: { notes } });
}

export function apiCompileEventRunWorkflow(token: string, runId: string) {
  const path = route`/v1/event-runs/${runId}/workflow:compile`;
  return apiRequest<CompiledWorkflow>(path, { method: "POST", token, timeoutMs: WORKFLOW_TIMEOUT_MS });
}

export function apiPatchEventRunWorkflowNotes(token: string, runId: string, patch: { instructions: string }) {
  const path = route`/v1/event-runs/${runId}/workflow:patch-notes`;
  return apiRequest<{ event_run: EventRun; notes: string }>(path, { method: "POST", token, body: patch });
}

export function apiGetEventRunWorkflowGraph(token: string, runId: string) {
  return apiRequest<WorkflowGraph>(route`/v1/event-runs/${runId}/workflow/graph`, { token });
}

export function apiUploadEventRunRecipientsCsv(token: string, runId: string, text: string) {
  return apiUploadEventRunRecipientsFile(token, runId, new File([text], "recipients.csv", { type: "text/csv" }));
}

export function apiUploadEventRunRecipientsFile(token: string, runId: string, file: File) {
  const path = route`/v1/event-runs/${runId}/recipients:upload`;
  return postForm<RecipientImportResult>(path, {
    token,
    form: formOf({ file }),
    timeoutMs: FILE_UPLOAD_TIMEOUT_MS,
  }).then(({ created_count = 0, row_count = created_count, ...result }) => ({ ...result, created_count, row_count }));
}

export function apiListEventRunRecipients(token: string, runId: string) {
  return apiRequest<{ recipients?: EventRecipient[] }>(route`/v1/event-runs/${runId}/recipients`, { token });
}

export function apiUpdateEventRunRecipient(
  token: string,
  runId: string,
  recipientId: string,
  change: Partial<EventRecipient>,
) {
  const path = route`/v1/event-runs/${runId}/recipients/${recipientId}`;
  return apiRequest<EventRecipient>(path, { method: "PATCH", token, body: change });
}

export function apiDeleteEventRunRecipient(token: string, runId: string, recipientId: string) {
  return apiRequest(route`/v1/event-runs/${runId}/recipients/${recipientId}`, { method: "DELETE", token });
}

/** To be shown through `mediaUrl`. */
export function eventRunRecipientQrPath(runId: string, recipientId: string): string {
  return route`/v1/event-runs/${runId}/recipients/${recipientId}/qr.png`;
}

export function apiStartEventRun(token: string, runId: string, approvedBy = "") {
  return apiRequest<{ event_run: EventRun; workflow_snapshot?: JsonRecord }>(route`/v1/event-runs/${runId}:start`, {
    method: "POST",
    token,
    body: { approved_by: approvedBy },
    timeoutMs: WORKFLOW_TIMEOUT_MS,
  });
}

export function apiPauseEventRun(token: string, runId: string) {
  return apiRequest<EventRun>(route`/v1/event-runs/${runId}:pause`, { method: "POST", token });
}

export function apiResumeEventRun(token: string, runId: string) {
  return apiRequest<EventRun>(route`/v1/event-runs/${runId}:resume`, { method: "POST", token });
}

export function apiCancelEventRun(token: string, runId: string) {
  return apiRequest<EventRun>(route`/v1/event-runs/${runId}:cancel`, { method: "POST", token });
}

export function apiExportEventRun(token: string, runId: string) {
  return apiRequest<{ event_run: EventRun }>(route`/v1/event-runs/${runId}:export`, { token });
}

export function apiDeleteEventRun(token: string, runId: string, actorUserId?: string) {
  const path = route`/v1/event-runs/${runId}` + query({ actor_user_id: actorUserId || undefined });
  return apiRequest(path, { method: "DELETE", token });
}
