import { type ComposerSnapshot, sameSnapshot } from "../../core/messageText/composerSnapshot.ts";
import { markdownPlainText } from "../../core/messageText/plainText.ts";
import type { Message } from "../../records/message.ts";

export interface DraftContent extends ComposerSnapshot {
  mode: "compose" | "edit";
  replyToMessageId: string;
  editingMessageId: string;
}

/** The unsent writing of one conversation. */
export interface ComposerDraft extends DraftContent {
  /** 1 for a new draft, and one more with every change. */
  revision: number;
  updatedAt: string;
}

/** Null when there is nothing worth keeping. A reply target alone is worth it; an emptied edit is not. */
export function draftOf(
  snapshot: ComposerSnapshot,
  replyToMessageId: string,
  editingMessageId = "",
): DraftContent | null {
  const content = { body: normalizeLineBreaks(snapshot.body), mentions: snapshot.mentions };
  const isBlank = content.body.trim() === "";
  if (editingMessageId) return isBlank ? null : { ...content, mode: "edit", replyToMessageId: "", editingMessageId };
  return isBlank && !replyToMessageId ? null : { ...content, mode: "compose", replyToMessageId, editingMessageId };
}

export function draftOfMessage(message: Message): DraftContent | null {
  return draftOf(snapshotOfMessage(message), message.reply_to_message_id ?? "");
}

export function snapshotOfMessage({ body, mentions }: Message): ComposerSnapshot {
  return { body, mentions: (mentions ?? []).map(({ user_id, label, start, end }) => ({ user_id, label, start, end })) };
}

export function draftsEqual(a: DraftContent | null, b: DraftContent | null): boolean {
  if (!a || !b) return a === b;
  return a.replyToMessageId === b.replyToMessageId && a.editingMessageId === b.editingMessageId && sameSnapshot(a, b);
}

/** What the chat list shows after "Черновик:". */
export function draftPreviewText(draft: DraftContent): string {
  const text = markdownPlainText(draft.body);
  if (draft.mode === "edit") return text ? `Редактирование: ${text}` : "Редактирование";
  return text || (draft.replyToMessageId ? "Ответ" : "");
}

function normalizeLineBreaks(text: string): string {
  return text.replaceAll("\r\n", "\n");
}
