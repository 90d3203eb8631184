import { expect, test, vi } from "vitest";
import { cloneFileAsAttachmentMode, isSentAsFile } from "../../core/media/attachedFiles.ts";
import { getFileEditMeta } from "../../core/media/fileEditMeta.ts";
import { withFileEditMeta } from "../../core/media/editHistory.ts";
import { type ComposerDraft, draftOf } from "./composerDraft.ts";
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

const put = (repository: IndexedDbDraftRepository, userId: string, changes: Partial<ComposerDraft>, n = 1) =>
  repository.putDraft(
    userId,
    { id: "chat", version: `tab.${n}`, draft: { ...draft(""), ...changes } },
    n > 1 ? [`tab.${n - 1}`] : [],
  );

test("two people on one device keep their own drafts of one chat, and a sign-out takes its last write along", async () => {
  const repository = new IndexedDbDraftRepository();
  await put(repository, "anna", { body: "Анна" });
  await Promise.all([put(repository, "boris", { body: "Борис" }), repository.clearUserDrafts("boris")]);

  const restarted = new IndexedDbDraftRepository();
  expect(await restarted.loadUserDrafts("anna")).toEqual([{ id: "chat", version: "tab.1", draft: draft("Анна") }]);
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
  await put(repository, "vera", { body: "Вот", attachments }, 2);
  expect(write.mock.calls.map(([record]) => record.body)).toEqual(["Вот"]);
  write.mockRestore();

  const stored = await new IndexedDbDraftRepository().loadUserDrafts("vera");
  const [first, second] = stored[0]?.draft.attachments ?? [];
  expect(stored).toHaveLength(1);
  expect([first?.name, first?.lastModified, await second?.text()]).toEqual(["фото.png", 7, "итого"]);
  expect(await (first && getFileEditMeta(first))?.original.text()).toBe("снимок");
  expect(first && isSentAsFile(first)).toBe(true);
});

test("the page asks before it goes only while a file is not on the device yet", async () => {
  const asks = () => !dispatchEvent(new Event("beforeunload", { cancelable: true }));
  const repository = new IndexedDbDraftRepository();
  const attachments = [new File(["итого"], "смета.txt")];
  const asked = [];
  for (const changes of [{ body: "Вот" }, { attachments }, { body: "Вот смета", attachments }, { attachments: [] }]) {
    const writing = put(repository, "rita", changes);
    asked.push(asks());
    await writing;
    asked.push(asks());
  }
  expect(asked).toEqual([false, false, true, false, false, false, false, false]);

  vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(() => {
    throw new DOMException("", "QuotaExceededError");
  });
  await repository.putFiles("rita", "unsent:1", attachments).catch(() => {});
  vi.restoreAllMocks();
  expect(asks()).toBe(true);
  await repository.putFiles("rita", "unsent:1", []);
  expect(asks()).toBe(false);
});

test("a tab takes away what it has seen, and leaves the rest to the tab that wrote it", async () => {
  const [first, second] = [new IndexedDbDraftRepository(), new IndexedDbDraftRepository()];
  const attachments = [new File(["итого"], "смета.txt")];
  await first.putDraft("zoya", { id: "chat", version: "a.1", draft: { ...draft("Длинное"), attachments } }, []);
  await second.putDraft("zoya", { id: "chat", version: "b.1", draft: draft("ок") }, []);
  await second.deleteDraft("zoya", "chat", ["b.1"]);
  const stored = await new IndexedDbDraftRepository().loadUserDrafts("zoya");
  expect(stored).toMatchObject([{ version: "a.1", draft: { body: "Длинное", attachments: [{ name: "смета.txt" }] } }]);
  // Another tab may take the files along in the middle of a reading.
  const [read] = await Promise.all([second.loadUserDrafts("zoya"), first.putFiles("zoya", "chat@a", [])]);
  expect(read).toMatchObject([{ draft: { attachments: [{ name: "смета.txt" }] } }]);
  // What a page has left behind that ended in the middle goes too.
  await first.putFiles("zoya", "chat@lost", attachments);
  await second.deleteDraft("zoya", "chat", ["a.1"]);
  for (const place of ["chat@a", "chat@lost"]) expect(await first.loadFiles("zoya", place)).toEqual([]);
});

test("of a draft that two tabs go on with, each keeps its files, also when the other has sent its own", async () => {
  const onStorageWarning = vi.fn<(text: string) => void>();
  const openTab = () =>
    new ConversationDraftStore("ida", new IndexedDbDraftRepository(), { onStorageError() {}, onStorageWarning });
  const [one, two, three] = ["1.txt", "2.txt", "3.txt"].map((name) => new File([name], name)) as [File, File, File];
  async function leave(tab: ConversationDraftStore, attachments: File[]) {
    tab.update("chat", draftOf({ body: "", mentions: [] }, { attachments }));
    await tab.flush("chat");
  }
  const first = openTab();
  await leave(first, [one]);
  const second = openTab();
  await second.load();
  await leave(second, [one, two]);
  await leave(first, [one, three]);
  await leave(first, []);
  const next = openTab();
  await next.load();
  expect(next.getConversation("chat")?.attachments.map(({ name }) => name)).toEqual(["1.txt", "2.txt"]);
  expect(onStorageWarning).not.toHaveBeenCalled();
});

test("a changed draft keeps its files when an earlier version stored them, and when there is no room for more", async () => {
  const repository = new IndexedDbDraftRepository();
  const reports = { onStorageError() {}, onStorageWarning() {} };
  const attachments = [new File(["итого"], "смета.txt")];
  await repository.putDraft("lena", { id: "chat", version: "", draft: { ...draft("Вот"), attachments } }, []);
  async function change(more: readonly File[]) {
    const tab = new ConversationDraftStore("lena", new IndexedDbDraftRepository(), reports);
    await tab.load();
    const held = tab.getConversation("chat") ?? draft("");
    const files = more.length > 0 ? [...held.attachments, ...more] : held.attachments;
    tab.update("chat", { ...held, body: `${held.body}!`, attachments: files });
    await tab.flush("chat");
  }
  const stored = async () =>
    (await repository.loadUserDrafts("lena")).map(({ draft: { body, attachments: files } }) => [body, files[0]?.name]);
  await change([]);
  expect(await stored()).toEqual([["Вот!", "смета.txt"]]);

  const { put } = IDBObjectStore.prototype;
  vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(function (this: IDBObjectStore, record) {
    if (record.attachments) throw new DOMException("", "QuotaExceededError");
    return put.call(this, record);
  });
  await change([new File(["кино"], "кино.mp4")]);
  vi.restoreAllMocks();
  expect(await stored()).toEqual([["Вот!!", "смета.txt"]]);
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
