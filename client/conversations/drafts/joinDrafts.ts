import { type DraftContent, draftOf } from "./composerDraft.ts";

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
