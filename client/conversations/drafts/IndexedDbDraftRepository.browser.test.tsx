import { expect, test, vi } from "vitest";
import { cloneFileAsAttachmentMode, isSentAsFile } from "../../core/media/attachedFiles.ts";
import { getFileEditMeta } from "../../core/media/fileEditMeta.ts";
import type { ComposerDraft } from "./composerDraft.ts";
import { ConversationDraftStore } from "./ConversationDraftStore.ts";
import { IndexedDbDraftRepository } from "./IndexedDbDraftRepository.ts";

function draft(body: string): ComposerDraft {
  const updatedAt = "2026-03-01T10:00:00.000Z";
  return {
    mode: "compose",
    body,
    mentions: [],
    replyToMessageId: "",
    editingMessageId: "",
    attachments: [],
    revision: 1,
    updatedAt,
  };
}

test("two people on one device keep their own drafts of one chat, and a sign-out takes its last write along", async () => {
  const repository = new IndexedDbDraftRepository();
  await repository.putDraft("anna", "chat", draft("Анна"));
  await Promise.all([repository.putDraft("boris", "chat", draft("Борис")), repository.clearUserDrafts("boris")]);

  const restarted = new IndexedDbDraftRepository();
  expect([...(await restarted.loadUserDrafts("anna"))]).toEqual([["chat", draft("Анна")]]);
  expect((await restarted.loadUserDrafts("boris")).size).toBe(0);
});

test("files come back with their edits, and typing doesn't write them again", async () => {
  const repository = new IndexedDbDraftRepository();
  const photo = cloneFileAsAttachmentMode(
    new File(["снимок"], "фото.png", { type: "image/png", lastModified: 7 }),
    true,
  );
  const attachments = [photo, new File(["итого"], "смета.txt")];
  await repository.putDraft("vera", "chat", { ...draft("В"), attachments });
  const put = vi.spyOn(IDBObjectStore.prototype, "put");
  await repository.putDraft("vera", "chat", { ...draft("Вот"), attachments });
  expect(put.mock.calls.map(([record]) => record.body)).toEqual(["Вот"]);
  put.mockRestore();

  const [first, second] = (await new IndexedDbDraftRepository().loadUserDrafts("vera")).get("chat")?.attachments ?? [];
  expect([first?.name, first?.lastModified, await second?.text()]).toEqual(["фото.png", 7, "итого"]);
  expect(await (first && getFileEditMeta(first))?.original.text()).toBe("снимок");
  expect(first && isSentAsFile(first)).toBe(true);
});

test("a sign-out is not overtaken by files that wait for their code", async () => {
  const repository = new IndexedDbDraftRepository();
  const files = [new File(["тайна"], "а.txt")];
  await Promise.all([repository.putFiles("gleb", "unsent:1", files), repository.clearUserDrafts("gleb")]);
  expect(await repository.loadFiles("gleb", "unsent:1")).toEqual([]);
});

test("a draft that has lost a file keeps the rest, and warns once", async () => {
  const kept = new File(["цел"], "цел.txt");
  await new IndexedDbDraftRepository().putDraft("dina", "chat", {
    ...draft("Текст"),
    attachments: [new File([], " "), kept],
  });
  const warnings: string[][] = [];
  for (let start = 0; start < 2; start++) {
    const told: string[] = [];
    const reports = { onStorageError: () => {}, onStorageWarning: (text: string) => void (text && told.push(text)) };
    const store = new ConversationDraftStore("dina", new IndexedDbDraftRepository(), reports);
    await store.retry();
    expect(store.getConversation("chat")).toMatchObject({ body: "Текст", attachments: [{ name: "цел.txt" }] });
    warnings.push(told);
  }
  expect(warnings).toEqual([["Некоторые вложения черновика не удалось восстановить"], []]);
});
