import { expect, test, vi } from "vitest";
import { cloneFileAsAttachmentMode, isSentAsFile } from "../../core/media/attachedFiles.ts";
import { getFileEditMeta } from "../../core/media/fileEditMeta.ts";
import { withFileEditMeta } from "../../core/media/editHistory.ts";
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
    textId: "text",
    updatedAt,
  };
}

const put = (repository: IndexedDbDraftRepository, userId: string, changes: Partial<ComposerDraft>) =>
  repository.putDraft(userId, "chat", { ...draft(""), ...changes });

test("two people on one device keep their own drafts of one chat, and a sign-out takes its last write along", async () => {
  const repository = new IndexedDbDraftRepository();
  await put(repository, "anna", { body: "Анна" });
  await Promise.all([put(repository, "boris", { body: "Борис" }), repository.clearUserDrafts("boris")]);

  const restarted = new IndexedDbDraftRepository();
  expect(await restarted.loadUserDrafts("anna")).toEqual([{ id: "chat", draft: draft("Анна") }]);
  expect(await restarted.loadUserDrafts("boris")).toEqual([]);
});

test("files come back with their edits, and typing doesn't write them again", async () => {
  const repository = new IndexedDbDraftRepository();
  const photo = cloneFileAsAttachmentMode(
    new File(["снимок"], "фото.png", { type: "image/png", lastModified: 7 }),
    true,
  );
  const attachments = [photo, new File(["итого"], "смета.txt")];
  await put(repository, "vera", { body: "В", attachments });
  const write = vi.spyOn(IDBObjectStore.prototype, "put");
  await put(repository, "vera", { body: "Вот", attachments });
  expect(write.mock.calls.map(([record]) => record.body)).toEqual(["Вот"]);
  write.mockRestore();

  const stored = await new IndexedDbDraftRepository().loadUserDrafts("vera");
  const [first, second] = stored[0]?.draft.attachments ?? [];
  expect(stored).toHaveLength(1);
  expect([first?.name, first?.lastModified, await second?.text()]).toEqual(["фото.png", 7, "итого"]);
  expect(await (first && getFileEditMeta(first))?.original.text()).toBe("снимок");
  expect(first && isSentAsFile(first)).toBe(true);
});

test("a later text of another tab is neither written over nor taken away", async () => {
  const [first, second] = [new IndexedDbDraftRepository(), new IndexedDbDraftRepository()];
  const attachments = [new File(["итого"], "смета.txt")];
  const stored = async () =>
    (await new IndexedDbDraftRepository().loadUserDrafts("zoya")).map(({ draft: { body, attachments: files } }) => [
      body,
      files.length,
    ]);
  await put(first, "zoya", { body: "Раннее" });
  await second.loadUserDrafts("zoya");
  await put(second, "zoya", { body: "Позднее", attachments, revision: 2, updatedAt: "2026-03-01T10:00:01.000Z" });
  await put(first, "zoya", { body: "Раннее, не записанное сразу", revision: 3 });
  await first.deleteDraft("zoya", "chat");
  expect(await stored()).toEqual([["Позднее", 1]]);

  await put(first, "zoya", { body: "Последнее", updatedAt: new Date().toISOString() });
  await second.deleteDraft("zoya", "chat");
  expect(await stored()).toEqual([["Последнее", 0]]);
  await first.deleteDraft("zoya", "chat");
  expect(await stored()).toEqual([]);
});

test("a draft keeps its words and its files when the device has no room for more", async () => {
  const repository = new IndexedDbDraftRepository();
  const attachments = [new File(["итого"], "смета.txt")];
  await put(repository, "lena", { body: "Вот", attachments });
  const write = IDBObjectStore.prototype.put;
  vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(function (this: IDBObjectStore, record) {
    if (record.attachments) throw new DOMException("", "QuotaExceededError");
    return write.call(this, record);
  });
  const more = [...attachments, new File(["кино"], "кино.mp4")];
  await expect(put(repository, "lena", { body: "Вот и кино", attachments: more })).rejects.toThrow();
  vi.restoreAllMocks();
  const [stored] = await new IndexedDbDraftRepository().loadUserDrafts("lena");
  expect(stored?.draft).toMatchObject({ body: "Вот и кино", attachments: [{ name: "смета.txt" }] });
});

test("a sign-out is not overtaken by files that wait for their code", async () => {
  const repository = new IndexedDbDraftRepository();
  const files = [new File(["тайна"], "а.txt")];
  await Promise.all([repository.putFiles("gleb", "unsent:1", files), repository.clearUserDrafts("gleb")]);
  expect(await repository.loadFiles("gleb", "unsent:1")).toEqual([]);
});

test("a draft that has lost a file keeps the rest, and warns once", async () => {
  const kept = new File(["цел"], "цел.txt");
  await put(new IndexedDbDraftRepository(), "dina", { body: "Текст", attachments: [new File([], " "), kept] });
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

test("a sent picture is not removed from its message when the one that was to replace it is lost", async () => {
  const [whole, lost] = ["а", ""].map((text, index) =>
    withFileEditMeta(new File([text], text || " "), { replacesAttachmentId: `sent-${index}` }),
  );
  const attachments = [whole, lost].filter((file) => file !== undefined);
  const removedAttachmentIds = ["sent-0", "sent-1"];
  await put(new IndexedDbDraftRepository(), "nina", { attachments, removedAttachmentIds });
  const [stored] = await new IndexedDbDraftRepository().loadUserDrafts("nina");
  expect(stored?.draft.removedAttachmentIds).toEqual(["sent-0"]);
});
