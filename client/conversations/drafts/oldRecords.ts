import { conversationOfDraft, correctionId } from "./composerDraft.ts";
import type { StoredDraft } from "./IndexedDbDraftRepository.ts";
import { joinDrafts } from "./joinDrafts.ts";

/**
 * Earlier versions of the application kept a draft for each tab that had written it. This makes one of them, and can go
 * once nobody comes from such a version any more.
 */
export function joinTabs(drafts: readonly StoredDraft[]): StoredDraft[] {
  const joined = new Map<string, StoredDraft>();
  for (const later of drafts.map(withVoiceAsFile).sort((one, other) => timeOf(one) - timeOf(other))) {
    const earlier = joined.get(later.id);
    const isOfSameMessage = earlier?.draft.editingMessageId === later.draft.editingMessageId;
    if (earlier && !isOfSameMessage) {
      const id = correctionId(conversationOfDraft(later.id), earlier.draft.editingMessageId);
      joined.set(id, { ...earlier, id });
    }
    joined.set(later.id, earlier && isOfSameMessage ? join(earlier, later) : later);
  }
  return [...joined.values()];
}

/** A voice note used to wait in a draft of its own. */
function withVoiceAsFile(stored: StoredDraft): StoredDraft {
  if (!stored.id.includes("#voice")) return stored;
  return { ...stored, id: conversationOfDraft(stored.id), draft: { ...stored.draft, mode: "compose" } };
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
