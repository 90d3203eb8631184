import { conversationOfDraft, draftId, joinDrafts } from "./composerDraft.ts";
import type { StoredDraft } from "./IndexedDbDraftRepository.ts";

/**
 * Builds from before 29 December 2026 kept a draft for each tab that had written it, behind an "@", and had other names
 * for an edit. This makes drafts of today of them. Such a build is out of use by July 2027, and then this file can go.
 */
export function joinOldRecords(drafts: readonly StoredDraft[]): StoredDraft[] {
  const joined = new Map<string, StoredDraft>();
  for (const later of drafts.map(renamed).sort((one, other) => timeOf(one) - timeOf(other))) {
    const earlier = joined.get(later.id);
    joined.set(later.id, earlier ? join(earlier, later) : later);
  }
  return [...joined.values()];
}

function renamed({ id, draft, ...rest }: StoredDraft): StoredDraft {
  const conversationId = conversationOfDraft(id);
  // A voice note used to wait in a draft of its own.
  if (id.includes("#voice")) return { ...rest, id: conversationId, draft: { ...draft, mode: "compose" } };
  // An edit that had left the field.
  const place = id.includes("#correction:") ? "aside" : draft.place;
  return { ...rest, id: draftId(conversationId, draft.mode, draft.editingMessageId), draft: { ...draft, place } };
}

function join(earlier: StoredDraft, later: StoredDraft): StoredDraft {
  if (holds(later, earlier)) return later;
  if (holds(earlier, later)) return earlier;
  return { ...later, draft: { ...later.draft, ...joinDrafts(earlier.draft, later.draft, later.draft) } };
}

function holds({ draft: whole }: StoredDraft, { draft: part }: StoredDraft): boolean {
  const names = whole.attachments.map(({ name, size }) => `${name}:${size}`);
  return (
    whole.body.includes(part.body) && part.attachments.every(({ name, size }) => names.includes(`${name}:${size}`))
  );
}

function timeOf({ draft }: StoredDraft): number {
  return Date.parse(draft.updatedAt);
}
