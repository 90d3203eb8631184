import { expect, test } from "vitest";
import type { ComposerDraft } from "./composerDraft.ts";
import { IndexedDbDraftRepository } from "./IndexedDbDraftRepository.ts";

function draft(body: string): ComposerDraft {
  const updatedAt = "2026-03-01T10:00:00.000Z";
  return { mode: "compose", body, mentions: [], replyToMessageId: "", editingMessageId: "", revision: 1, updatedAt };
}

test("two people on one device keep their own drafts of one chat, and a sign-out takes its last write along", async () => {
  const repository = new IndexedDbDraftRepository();
  await repository.putDraft("anna", "chat", draft("Анна"));
  await Promise.all([repository.putDraft("boris", "chat", draft("Борис")), repository.clearUserDrafts("boris")]);

  const restarted = new IndexedDbDraftRepository();
  expect([...(await restarted.loadUserDrafts("anna"))]).toEqual([["chat", draft("Анна")]]);
  expect((await restarted.loadUserDrafts("boris")).size).toBe(0);
});
