import { stripCitations } from "../../core/messageText/citations.ts";
import { type ComposerSnapshot, sameSnapshot } from "../../core/messageText/composerSnapshot.ts";
import { CONTENT_NAMES } from "../../core/messageText/messagePreviewRules.ts";
import { markdownPlainText } from "../../core/messageText/plainTextRules.ts";
import type { Message, Sticker } from "../../records/message.ts";

/** Messages on their way into a chat. The draft that holds them is their note. */
export interface StagedForward {
  /** Those still to go, each with the id under which every attempt sends it. */
  queue: readonly { message: Message; requestId: string }[];
  /** A note whose answer was lost goes again under the same id, as long as it is unchanged. */
  triedNote?: { body: string; requestId: string };
}

export interface DraftContent extends ComposerSnapshot {
  mode: ComposerMode;
  replyToMessageId: string;
  editingMessageId: string;
  /** The text that the edit began from. */
  editedBody?: string;
  attachments: readonly File[];
  sticker?: Sticker;
  /** What the user has taken off the edited message. */
  removedAttachmentIds?: readonly string[];
  forward?: StagedForward;
  /** The failed send that this draft is, as long as it is untouched. */
  failedRequestId?: string;
  /** The failed send that it was before it was changed. */
  correctedRequestId?: string;
}

/** Something that the user has written in a conversation and not sent. */
export interface ComposerDraft extends DraftContent {
  /** 1 for a new draft, and one more with every change. */
  revision: number;
  updatedAt: string;
}

export const NO_FILES: readonly File[] = [];

/** A chat has a draft for each mode, so that none destroys another. The composer shows the last one there is. */
export const DRAFT_MODES = ["compose", "edit", "forward"] as const;

export type ComposerMode = (typeof DRAFT_MODES)[number];

export function draftId(conversationId: string, mode: ComposerMode): string {
  return mode === "compose" ? conversationId : `${conversationId}#${mode}`;
}

/** An edit that has left the composer, until the server has taken it. */
export function correctionId(conversationId: string, messageId: string): string {
  return `${conversationId}#correction:${messageId}`;
}

export function conversationOfDraft(id: string): string {
  return id.replace(/#.*/, "");
}

/** Null when there is nothing worth keeping. A reply target alone is worth it; an emptied edit is not. */
export function draftOf({ body, mentions }: ComposerSnapshot, fields: Partial<DraftContent> = {}): DraftContent | null {
  const blank = { mode: "compose", replyToMessageId: "", editingMessageId: "", attachments: NO_FILES } as const;
  const draft = { ...blank, ...fields, body: normalizeLineBreaks(body), mentions };
  const { replyToMessageId, attachments, sticker, removedAttachmentIds, forward } = draft;
  const hasMore = replyToMessageId || attachments.length > 0 || sticker || removedAttachmentIds || forward;
  return hasMore || body.trim() !== "" ? draft : null;
}

export function snapshotOfMessage({ body, mentions }: Message): ComposerSnapshot {
  return { body, mentions: (mentions ?? []).map(({ user_id, label, start, end }) => ({ user_id, label, start, end })) };
}

export function isUntouchedEdit({ body, editedBody, attachments, removedAttachmentIds }: DraftContent): boolean {
  return body === editedBody && attachments.length === 0 && !removedAttachmentIds?.length;
}

/** An edit in which nothing has been changed yet. */
export function editOf(message: Message): DraftContent | null {
  const body = normalizeLineBreaks(stripCitations(message.body));
  const fields = { mode: "edit", editingMessageId: message.id, editedBody: body, removedAttachmentIds: [] } as const;
  return draftOf({ ...snapshotOfMessage(message), body }, fields);
}

/** Files and lists are compared by identity: none of them is ever changed in place. */
export function draftsEqual(a: DraftContent | null, b: DraftContent | null): boolean {
  if (!a || !b) return a === b;
  const fields = ["replyToMessageId", "editingMessageId", "sticker", "removedAttachmentIds", "forward"] as const;
  return fields.every((name) => a[name] === b[name]) && a.attachments === b.attachments && sameSnapshot(a, b);
}

/** What the chat list shows after "Черновик:". */
export function formatDraftPreview({ body, mode, sticker, replyToMessageId, attachments }: DraftContent): string {
  const text = markdownPlainText(body);
  if (mode === "edit") return text ? `Редактирование: ${text}` : "Редактирование";
  if (text) return text;
  if (mode === "forward") return "Пересылка";
  if (sticker) return CONTENT_NAMES.sticker;
  if (replyToMessageId) return "Ответ";
  return attachments.length > 1 ? `Файлы: ${attachments.length}` : attachments.length > 0 ? CONTENT_NAMES.file : "";
}

function normalizeLineBreaks(text: string): string {
  return text.replaceAll("\r\n", "\n");
}
