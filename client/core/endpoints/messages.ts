/*
 * Loads, sends and edits the messages of a conversation and carries the smaller actions on them. A
 * history page is tied to a ticket that importedPreviewGuard gives out before the request, and may
 * be asked for a second time past the caches. A new message goes out as a plain record, or as a
 * form when it has files, while an edit is always a form; attachmentFields prepares the files for
 * both. Messages in the replies go through soundMessage or soundMessages before callers see them.
 */
import type { ConversationSummary } from "../../records/conversation.ts";
import type { HistoryCursor, Mention, Message, MessagePage, MessagePart } from "../../records/message.ts";
import type { MessageReadersPage } from "../../records/messageReaders.ts";
import { soundMessage, soundMessages } from "../../records/soundRecords.ts";
import { importedPreviewGuard } from "../importedPreviews/ImportedMediaPreviewGuard.ts";
import { recoveryGuard } from "../recovery/sessionRecovery.ts";
import { apiRequest, type ApiRequestOptions } from "../requests/apiRequest.ts";
import { formOf, formQuery, messagePath, NO_CACHE, route } from "./wire.ts";

export interface HistoryOptions {
  aroundMessageId?: string;
  mode?: "initial";
  /** Passes by every cache on the way. */
  fresh?: boolean;
  signal?: AbortSignal;
}

export interface GifChoice {
  id: string;
  title?: string;
  url: string;
  previewUrl?: string;
  mimeType?: string;
  width?: number;
  height?: number;
}

export interface SendMessageInput {
  /** Markdown. */
  body?: string;
  parts?: readonly MessagePart[];
  /** A repeated send carries the same id. */
  clientRequestId?: string;
  mentions?: readonly Mention[];
  stickerId?: string;
  gif?: GifChoice;
  forwardedFromConversationId?: string;
  forwardedFromMessageId?: string;
  replyToMessageId?: string;
  /** Marks the file as a voice note. */
  voiceDurationMs?: number;
  /** Cannot go together with files. */
  poll?: object;
  files?: readonly File[];
}

export interface EditMessageInput {
  body: string;
  mentions?: readonly Mention[];
  /** Attachments that are not named here are removed. */
  keepAttachmentIds?: readonly string[];
  files?: readonly File[];
}

/**
 * 240 minutes, or 14,400,000 ms. Used only when a send or an edit has files; otherwise the timeout
 * is left to apiRequest.
 */
export const MESSAGE_UPLOAD_TIMEOUT_MS = 240 * 60_000;

export async function apiListMessages(
  token: string,
  conversationId: string,
  limit = 50,
  cursor?: HistoryCursor | null,
  options: HistoryOptions = {},
): Promise<MessagePage & { messages: Message[] }> {
  // Must come before the request: the ticket marks when this load began and is used afterwards to
  // judge whether its page still counts.
  const ticket = importedPreviewGuard.beginHistory();
  // A function rather than a value, because the answer can change while the request is on its way
  // and is asked for again after it.
  const needsFresh = () => importedPreviewGuard.requiresFreshHistory(conversationId);
  const fresh = options.fresh || needsFresh();
  const search = formQuery({
    limit,
    before_id: cursor?.beforeId,
    before: cursor?.beforeCreatedAt,
    around_message_id: options.aroundMessageId,
    mode: options.mode,
  });
  const page = await apiRequest<MessagePage>(route`/v1/conversations/${conversationId}/messages` + search, {
    token,
    headers: fresh ? NO_CACHE : undefined,
    signal: options.signal,
  });
  // A cached page may be from before a rewrite that was heard of while it was on its way.
  if (!fresh && importedPreviewGuard.isCurrentHistory(ticket) && needsFresh()) {
    // Repeats at most once, since the repeated call sets fresh and so cannot enter this branch
    // again. It takes a ticket of its own, and the page already received is dropped.
    return apiListMessages(token, conversationId, limit, cursor, { ...options, fresh: true });
  }
  // The spread comes first so that the accepted messages replace those of the page while its other
  // fields stay.
  return { ...page, messages: importedPreviewGuard.acceptHistory(soundMessages(page.messages), ticket) };
}

export async function apiSendMessage(
  token: string,
  conversationId: string,
  input: SendMessageInput,
  upload: Pick<ApiRequestOptions, "signal" | "transport"> = {},
) {
  // An empty list counts as no files, so such a send stays a plain record.
  const withFiles = Boolean(input.files?.length);
  return requestMessage(route`/v1/conversations/${conversationId}/messages`, {
    ...upload,
    method: "POST",
    token,
    body: withFiles ? await sendForm(input) : sendRecord(input),
    timeoutMs: withFiles ? MESSAGE_UPLOAD_TIMEOUT_MS : undefined,
  });
}

export async function apiEditMessage(
  token: string,
  conversationId: string,
  messageId: string,
  input: EditMessageInput,
  signal?: AbortSignal,
) {
  const { body, mentions, keepAttachmentIds, files = [] } = input;
  // The upload code is loaded only when there are files. The pairs become one JSON object below,
  // and without any pair that field is left undefined.
  const replacements = files.length > 0 ? (await import("../media/uploadFiles.ts")).attachmentReplacements(files) : [];
  return requestMessage(messagePath(conversationId, messageId), {
    method: "PATCH",
    token,
    signal,
    body: formOf({
      body,
      mentions: jsonUnlessEmpty(mentions),
      "keep_attachment_ids[]": keepAttachmentIds,
      attachment_replacements: replacements.length > 0 ? JSON.stringify(Object.fromEntries(replacements)) : undefined,
      ...(await attachmentFields(files)),
    }),
    timeoutMs: files.length > 0 ? MESSAGE_UPLOAD_TIMEOUT_MS : undefined,
  });
}

export function apiSendTyping(token: string, conversationId: string, active: boolean) {
  return apiRequest(route`/v1/conversations/${conversationId}/typing`, { method: "POST", token, body: { active } });
}

export function apiDeleteMessageForAll(token: string, conversationId: string, messageId: string) {
  const path = `${messagePath(conversationId, messageId)}?scope=all`;
  return apiRequest<Message>(path, { method: "DELETE", token }).then(soundMessage);
}

/** Hides them for this user only. */
export function apiHideMessages(token: string, conversationId: string, messageIds: readonly string[]) {
  return apiRequest<{ message_ids?: string[]; conversation?: ConversationSummary }>(
    route`/v1/conversations/${conversationId}/messages/hide`,
    { method: "POST", token, body: { message_ids: messageIds } },
  );
}

/** Adds the user's reaction, or takes it back when it is there. */
export function apiToggleReaction(token: string, conversationId: string, messageId: string, emoji: string) {
  // One POST serves both directions, so repeating the same call undoes it.
  const path = `${messagePath(conversationId, messageId)}/reactions`;
  return apiRequest<Message>(path, { method: "POST", token, body: { emoji } }).then(soundMessage);
}

export function apiListMessageReaders(
  token: string,
  conversationId: string,
  messageId: string,
  { limit = 50, cursor }: { limit?: number; cursor?: string } = {},
) {
  const path = `${messagePath(conversationId, messageId)}/readers${formQuery({ limit, cursor })}`;
  return apiRequest<MessageReadersPage>(path, { token });
}

export function apiPinMessage(token: string, conversationId: string, messageId: string) {
  return apiRequest<ConversationSummary>(`${messagePath(conversationId, messageId)}/pin`, { method: "POST", token });
}

/**
 * Same path as for pinning; DELETE is what takes the pin away.
 */
export function apiUnpinMessage(token: string, conversationId: string, messageId: string) {
  return apiRequest<ConversationSummary>(`${messagePath(conversationId, messageId)}/pin`, { method: "DELETE", token });
}

export function apiRetryVoiceTranscription(token: string, conversationId: string, messageId: string) {
  return apiRequest(`${messagePath(conversationId, messageId)}/transcription/retry`, { method: "POST", token });
}

async function requestMessage(path: string, options: ApiRequestOptions): Promise<Message> {
  return soundMessage(await apiRequest<Message>(path, options));
}

/**
 * Values keep their types here, unlike in sendForm: lists stay arrays and numbers stay numbers. A
 * missing body becomes an empty string, and gifFields adds its blank defaults even when there is
 * no GIF.
 */
function sendRecord(input: SendMessageInput) {
  return {
    poll: input.poll,
    body: input.body ?? "",
    parts: input.parts,
    client_request_id: input.clientRequestId,
    mentions: input.mentions,
    sticker_id: input.stickerId,
    ...gifFields(input.gif),
    forwarded_from_conversation_id: input.forwardedFromConversationId,
    forwarded_from_message_id: input.forwardedFromMessageId,
    reply_to_message_id: input.replyToMessageId,
    voice_duration_ms: input.voiceDurationMs,
  };
}

/**
 * Form fields carry text, so lists become JSON and numbers become strings: a GIF 320 wide goes out
 * as "320". A voice duration of 0 is falsy and becomes undefined, where sendRecord passes the 0
 * on.
 */
async function sendForm(input: SendMessageInput): Promise<FormData> {
  // Stays undefined without a GIF, so that the spread below adds no GIF fields at all.
  const gif = input.gif && gifFields(input.gif);
  return formOf({
    body: input.body ?? "",
    parts: jsonUnlessEmpty(input.parts),
    client_request_id: input.clientRequestId || undefined,
    mentions: jsonUnlessEmpty(input.mentions),
    sticker_id: input.stickerId || undefined,
    ...(gif && { ...gif, gif_width: String(gif.gif_width), gif_height: String(gif.gif_height) }),
    reply_to_message_id: input.replyToMessageId || undefined,
    forwarded_from_conversation_id: input.forwardedFromConversationId || undefined,
    forwarded_from_message_id: input.forwardedFromMessageId || undefined,
    voice_duration_ms: input.voiceDurationMs ? String(input.voiceDurationMs) : undefined,
    ...(await attachmentFields(input.files ?? [])),
  });
}

/**
 * Missing sizes become 0, and a missing preview or type an empty string; id, title and url have no
 * such default and stay undefined.
 */
function gifFields(gif: GifChoice | undefined) {
  return {
    gif_id: gif?.id,
    gif_title: gif?.title,
    gif_url: gif?.url,
    gif_preview_url: gif?.previewUrl ?? "",
    gif_mime_type: gif?.mimeType ?? "",
    gif_width: gif?.width ?? 0,
    gif_height: gif?.height ?? 0,
  };
}

/**
 * Yields the two form fields that carry files. Without files the result is an empty object, so
 * spreading it adds nothing and the upload code is not loaded.
 */
async function attachmentFields(files: readonly File[]) {
  if (files.length === 0) return {};
  // Taken before the slow steps, loading the code and preparing the files, and checked after them,
  // so that a session recovery in between stops the message before it is sent.
  const assertNoRecovery = recoveryGuard();
  const { attachmentMetadataList, prepareUploadFiles } = await import("../media/uploadFiles.ts");
  const attachments = await prepareUploadFiles(files);
  assertNoRecovery();
  // The metadata is made from the files as given, while attachments holds what prepareUploadFiles
  // returned for them.
  return { attachment_metadata: jsonUnlessEmpty(attachmentMetadataList(files)), attachments };
}

/**
 * Treats a missing and an empty list alike, so the form field is undefined instead of the text
 * "[]".
 */
function jsonUnlessEmpty(list: readonly unknown[] | undefined): string | undefined {
  return list?.length ? JSON.stringify(list) : undefined;
}
