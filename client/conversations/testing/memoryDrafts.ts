import type { DraftRepository, StoredDraft } from "../drafts/IndexedDbDraftRepository.ts";

/** Stands in for the device's database, which Node lacks. Clients that share it find each other's drafts and files. */
export function memoryDrafts(): DraftRepository {
  const users = new Map<string, { drafts: Map<string, StoredDraft>; files: Map<string, readonly File[]> }>();
  function of(userId: string) {
    const held = users.get(userId) ?? { drafts: new Map(), files: new Map() };
    users.set(userId, held);
    return held;
  }
  return {
    loadUserDrafts: async (userId) => [...of(userId).drafts.values()],
    putDraft: async (userId, id, draft) => void of(userId).drafts.set(id, { id, draft }),
    deleteDraft: async (userId, id) => void of(userId).drafts.delete(id),
    putFiles: async (userId, owner, files) => void of(userId).files.set(owner, files),
    loadFiles: async (userId, owner) => [...(of(userId).files.get(owner) ?? [])],
    clearUserDrafts: async (userId) => void users.delete(userId),
  };
}
