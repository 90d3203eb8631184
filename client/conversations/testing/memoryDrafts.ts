import type { DraftRepository, DraftVersion } from "../drafts/IndexedDbDraftRepository.ts";

/** Stands in for the device's database, which Node lacks. Clients that share it find each other's drafts and files. */
export function memoryDrafts(): DraftRepository {
  const users = new Map<string, { drafts: Map<string, DraftVersion>; files: Map<string, readonly File[]> }>();
  function of(userId: string) {
    const held = users.get(userId) ?? { drafts: new Map(), files: new Map() };
    users.set(userId, held);
    return held;
  }
  async function replace(userId: string, id: string, seen: readonly string[], fresh?: DraftVersion) {
    const { drafts } = of(userId);
    for (const version of seen) drafts.delete(id + version);
    if (fresh) drafts.set(id + fresh.version, fresh);
  }
  return {
    loadUserDrafts: async (userId) => [...of(userId).drafts.values()],
    putDraft: (userId, fresh, seen) => replace(userId, fresh.id, seen, fresh),
    deleteDraft: (userId, id, seen) => replace(userId, id, seen),
    putFiles: async (userId, owner, files) => void of(userId).files.set(owner, files),
    loadFiles: async (userId, owner) => [...(of(userId).files.get(owner) ?? [])],
    clearUserDrafts: async (userId) => void users.delete(userId),
  };
}
