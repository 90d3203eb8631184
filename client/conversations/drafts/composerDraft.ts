import { stripCitations } from "../../core/messageText/citations.ts";
import { type ComposerSnapshot, EMPTY_SNAPSHOT, sameSnapshot } from "../../core/messageText/composerSnapshot.ts";
import { CONTENT_NAMES } from "../../core/messageText/messagePreviewRules.ts";
import { markdownPlainText } from "../../core/messageText/plainTextRules.ts";
import type { Message, Sticker } from "../../records/message.ts";
import type { QuoteReference } from "../sending/replyLinks.ts";

/** Messages on their way into a chat. The draft that holds them is their note. */
export interface StagedForward {
  /** Those still to go, each with the id under which every attempt sends it. */
  queue: readonly { message: Message; requestId: string }[];
  /** A note whose answer was lost goes again under the same id, as long as it is unchanged. */
  triedNote?: { body: string; requestId: string };
  /** What stopped the last attempt. */
  error?: string;
  /** The chat's `draftRevision` when it left the field: an Enter there is still meant for it until one writes. */
  sentAtRevision?: number;
}

export interface DraftContent extends ComposerSnapshot {
  mode: ComposerMode;
  replyToMessageId: string;
  /** As it was when it was chosen. The open window may know better. */
  replyTarget?: Message;
  editingMessageId: string;
  /** The text that the edit began from. */
  editedBody?: string;
  attachments: readonly File[];
  sticker?: Sticker;
  /** What the user has taken off the edited message. */
  removedAttachmentIds?: readonly string[];
  forward?: StagedForward;
  /** Whom the text quotes. */
  quotes?: readonly QuoteReference[];
  /** Where an edit or a forward is while the field shows what lies under it. */
  place?: "aside" | "sending";
  /** The failed send that this draft is, as long as it is untouched. */
  failedRequestId?: string;
}

/** Something that the user has written in a conversation and not sent. */
export interface ComposerDraft extends DraftContent {
  /** 1 for a new draft, and one more with every change. */
  revision: number;
  /** Names its text through all corrections; that of a failed send, by its request. An empty field has none. */
  textId: string;
  updatedAt: string;
}

export const NO_FILES: readonly File[] = [];

/** In the field, a forward covers an edit, and both cover the chat's own draft. */
export const DRAFT_MODES = ["compose", "edit", "forward"] as const;

export type ComposerMode = (typeof DRAFT_MODES)[number];

/** A chat has one draft of its own, one for a forward, and one for each message that is being edited. */
export function draftId(conversationId: string, mode: ComposerMode, editingMessageId = ""): string {
  if (mode === "compose") return conversationId;
  return mode === "edit" ? `${conversationId}#edit:${editingMessageId}` : `${conversationId}#forward`;
}

export function conversationOfDraft(id: string): string {
  return id.replace(/#.*/, "");
}

export function draftOf({ body, mentions }: ComposerSnapshot, fields: Partial<DraftContent> = {}): DraftContent {
  const blank = { mode: "compose", replyToMessageId: "", editingMessageId: "", attachments: NO_FILES } as const;
  return { ...blank, ...fields, body: normalizeLineBreaks(body), mentions };
}

export const BLANK_DRAFT = draftOf(EMPTY_SNAPSHOT);

/** A reply target alone is; an edit that was emptied, or in which nothing was changed, is not. */
export function isWorthKeeping(draft: DraftContent): boolean {
  const { body, replyToMessageId, attachments, sticker, removedAttachmentIds, forward } = draft;
  const hasMore = replyToMessageId || attachments.length > 0 || sticker || removedAttachmentIds || forward;
  return Boolean(hasMore || body.trim()) && !isUntouchedEdit(draft);
}

export function snapshotOfMessage({ body, mentions }: Message): ComposerSnapshot {
  return { body, mentions: (mentions ?? []).map(({ user_id, label, start, end }) => ({ user_id, label, start, end })) };
}

export function isUntouchedEdit({ body, editedBody, attachments, removedAttachmentIds }: DraftContent): boolean {
  return body === editedBody && attachments.length === 0 && !removedAttachmentIds?.length;
}

/** An edit in which nothing has been changed yet. */
export function editOf(message: Message): DraftContent {
  const body = normalizeLineBreaks(stripCitations(message.body));
  // Present, if empty, for a message with attachments: there an emptied caption is an edit worth keeping.
  const removedAttachmentIds = message.attachments?.length ? [] : undefined;
  const fields = { mode: "edit", editingMessageId: message.id, editedBody: body, removedAttachmentIds } as const;
  return draftOf({ ...snapshotOfMessage(message), body }, fields);
}

/** For words that have lost their place. `host` is the draft that takes them in, and keeps its reply. */
export function joinDrafts(above: DraftContent | null, below: DraftContent, host = above): DraftContent {
  const lead = above?.body ? `${above.body}\n\n` : "";
  const shift = lead.length;
  const moved = below.mentions.map((mention) => ({
    ...mention,
    start: mention.start + shift,
    end: mention.end + shift,
  }));
  const snapshot = { body: lead + below.body, mentions: [...(above?.mentions ?? []), ...moved] };
  const attachments = [...(above?.attachments ?? []), ...below.attachments];
  return draftOf(snapshot, { ...host, attachments, sticker: undefined, failedRequestId: undefined });
}

const COMPARED_FIELDS = [
  "replyToMessageId",
  "editingMessageId",
  "attachments",
  "sticker",
  "removedAttachmentIds",
  "forward",
  "quotes",
  "place",
] as const;

/** Files and lists are compared by identity: none of them is ever changed in place. */
export function draftsEqual(a: DraftContent | null, b: DraftContent | null): boolean {
  if (!a || !b) return a === b;
  return COMPARED_FIELDS.every((name) => a[name] === b[name]) && sameSnapshot(a, b);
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
