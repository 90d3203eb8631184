import { type ComposerDraft, conversationOfDraft, correctionId, type DraftContent, draftOf } from "./composerDraft.ts";
import type { ConversationDraftStore } from "./ConversationDraftStore.ts";

/** For words that have lost their place. `host` is the draft that takes them in, and keeps its reply. */
export function joinDrafts(above: DraftContent | null, below: DraftContent, host = above): DraftContent | null {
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

/** Another tab has written in the same place. What one of them holds already is not repeated. */
export function joinVersion(drafts: ConversationDraftStore, id: string, other: ComposerDraft): void {
  const held = drafts.getConversation(id);
  if (held && held.editingMessageId !== other.editingMessageId) {
    return drafts.update(correctionId(conversationOfDraft(id), other.editingMessageId), other);
  }
  const [older, newer] = held && held.updatedAt > other.updatedAt ? [other, held] : [held, other];
  if (!older || holds(newer, older)) drafts.update(id, newer);
  else drafts.update(id, holds(older, newer) ? older : joinDrafts(older, newer));
}

function holds(whole: ComposerDraft, part: ComposerDraft): boolean {
  const files = ({ attachments }: ComposerDraft) => attachments.map(({ name, size }) => `${name}:${size}`).join();
  return whole.body.includes(part.body) && files(whole).includes(files(part));
}
