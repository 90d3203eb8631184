import { isRecord } from "../../../shared/untrusted.ts";
import type { MentionRange } from "../../core/messageText/composerSnapshot.ts";
import { isMessage } from "../../records/message.ts";
import { type ComposerDraft, NO_FILES, type StagedForward } from "./composerDraft.ts";

export type LoadedDraft = ComposerDraft & { lostAttachments?: boolean };

/** Operations take effect in the order of their calls. `id` is a `draftId`. */
export interface DraftRepository {
  loadUserDrafts(userId: string): Promise<Map<string, LoadedDraft>>;
  putDraft(userId: string, id: string, draft: ComposerDraft): Promise<void>;
  deleteDraft(userId: string, id: string): Promise<void>;
  /** Files that belong to something other than a draft. An empty list deletes them. */
  putFiles(userId: string, owner: string, files: readonly File[]): Promise<void>;
  loadFiles(userId: string, owner: string): Promise<File[]>;
  /** All files too. */
  clearUserDrafts(userId: string): Promise<void>;
}

const DATABASE = "velmo-local-conversation-drafts";
const STORE = "drafts";
const BY_USER = "by_user";
const SCHEMA_VERSION = 1;

const loadAttachmentCode = () => import("./attachmentRecords.ts");

/** A draft's files lie in a record beside it, so that a typed letter doesn't write twelve photos again. */
export class IndexedDbDraftRepository implements DraftRepository {
  #opening: Promise<IDBDatabase> | null = null;
  #attachmentCode: Awaited<ReturnType<typeof loadAttachmentCode>> | undefined;
  /** While the code for files is on its way every operation waits, so that none overtakes one that needs it. */
  #turn: Promise<unknown> = Promise.resolve();
  readonly #writtenFiles = new Map<string, readonly File[]>();

  async loadUserDrafts(userId: string): Promise<Map<string, LoadedDraft>> {
    const request = await this.#transact("readonly", (store) => store.index(BY_USER).getAll(userId));
    const drafts = new Map<string, LoadedDraft>();
    for (const record of request.result) {
      const [id, draft] = deserializeDraftRecord(record) ?? [];
      if (!id || !draft) continue;
      if (record.attachmentCount > 0) {
        draft.attachments = await this.loadFiles(userId, id);
        if (draft.attachments.length < record.attachmentCount) draft.lostAttachments = true;
        else this.#writtenFiles.set(filesKey(userId, id), draft.attachments);
      }
      drafts.set(id, draft);
    }
    return drafts;
  }

  async putDraft(userId: string, id: string, { attachments, ...draft }: ComposerDraft): Promise<void> {
    const key = draftKey(userId, id);
    const record = { key, schemaVersion: SCHEMA_VERSION, userId, conversationId: id, ...draft };
    // Apart, so that the words are saved even when the device has no room for the files.
    await Promise.all([
      this.#write((store) => store.put({ ...record, attachmentCount: attachments.length })),
      this.#writtenFiles.get(filesKey(userId, id)) !== attachments && this.putFiles(userId, id, attachments),
    ]);
  }

  async deleteDraft(userId: string, id: string): Promise<void> {
    await Promise.all([
      this.#write((store) => store.delete(draftKey(userId, id))),
      this.putFiles(userId, id, NO_FILES),
    ]);
  }

  async putFiles(userId: string, owner: string, files: readonly File[]): Promise<void> {
    const key = filesKey(userId, owner);
    if (files.length > 0 && !this.#attachmentCode) {
      const loading = loadAttachmentCode().then((code) => (this.#attachmentCode = code));
      this.#turn = Promise.allSettled([this.#turn, loading]);
    }
    this.#writtenFiles.set(key, files);
    try {
      await this.#write((store) => {
        if (files.length === 0) return store.delete(key);
        if (!this.#attachmentCode) throw new Error("The code for attachments did not load");
        return store.put({ key, userId, attachments: this.#attachmentCode.recordsOfFiles(files) });
      });
    } catch (error) {
      this.#writtenFiles.delete(key);
      throw error;
    }
  }

  async loadFiles(userId: string, owner: string): Promise<File[]> {
    const request = await this.#transact("readonly", (store) => store.get(filesKey(userId, owner)));
    return (await loadAttachmentCode()).filesOfRecords(request.result?.attachments);
  }

  async clearUserDrafts(userId: string): Promise<void> {
    this.#writtenFiles.clear();
    await this.#transact("readwrite", (store) => {
      const keys = store.index(BY_USER).getAllKeys(userId);
      keys.onsuccess = () => keys.result.forEach((key) => store.delete(key));
    });
  }

  /** Commits at once: a page that is being unloaded does not live to see the request's answer. */
  #write(change: (store: IDBObjectStore) => void): Promise<void> {
    return this.#transact("readwrite", (store) => {
      change(store);
      store.transaction.commit();
    });
  }

  async #transact<Result>(mode: IDBTransactionMode, work: (store: IDBObjectStore) => Result): Promise<Result> {
    await this.#turn;
    const transaction = (await this.#openDatabase()).transaction(STORE, mode);
    const result = work(transaction.objectStore(STORE));
    return new Promise((resolve, reject) => {
      transaction.oncomplete = () => resolve(result);
      transaction.onabort = () => reject(transaction.error ?? new Error("IndexedDB transaction aborted"));
    });
  }

  #openDatabase(): Promise<IDBDatabase> {
    const forget = () => {
      this.#opening = null;
    };
    if (!this.#opening) {
      this.#opening = openDatabase(forget);
      this.#opening.catch(forget);
    }
    return this.#opening;
  }
}

function openDatabase(onClosed: () => void): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    if (typeof indexedDB === "undefined") throw new Error("IndexedDB is unavailable");
    const request = indexedDB.open(DATABASE, 1);
    request.onupgradeneeded = () => {
      request.result.createObjectStore(STORE, { keyPath: "key" }).createIndex(BY_USER, "userId");
    };
    request.onerror = () => reject(request.error ?? new Error("IndexedDB open failed"));
    request.onblocked = () => reject(new Error("IndexedDB upgrade is blocked"));
    request.onsuccess = () => {
      const database = request.result;
      database.onclose = onClosed;
      database.onversionchange = () => {
        database.close();
        onClosed();
      };
      resolve(database);
    };
  });
}

function draftKey(userId: string, id: string): string {
  return `${userId}:${id}`;
}

function filesKey(userId: string, owner: string): string {
  return `${userId}:${owner}#files`;
}

function deserializeDraftRecord(record: unknown): [id: string, draft: LoadedDraft] | null {
  if (!isRecord(record) || record.schemaVersion !== SCHEMA_VERSION) return null;
  const text = (field: string) => (typeof record[field] === "string" ? record[field] : "");
  const id = text("conversationId");
  const mode = id.endsWith("#forward") ? "forward" : id.includes("#") ? "edit" : "compose";
  const { sticker, removedAttachmentIds, forward } = record;
  if (mode === "forward" && !isStagedForward(forward)) return null;
  return [
    id,
    {
      mode,
      body: text("body"),
      mentions: Array.isArray(record.mentions) ? record.mentions.filter(isMentionRange) : [],
      replyToMessageId: mode === "compose" ? text("replyToMessageId") : "",
      editingMessageId: mode === "edit" ? text("editingMessageId") : "",
      attachments: NO_FILES,
      sticker: isRecord(sticker) && typeof sticker.id === "string" ? { ...sticker, id: sticker.id } : undefined,
      removedAttachmentIds: Array.isArray(removedAttachmentIds) ? removedAttachmentIds : undefined,
      forward: isStagedForward(forward) ? forward : undefined,
      failedRequestId: text("failedRequestId") || undefined,
      correctedRequestId: text("correctedRequestId") || undefined,
      revision: typeof record.revision === "number" ? record.revision : 1,
      updatedAt: text("updatedAt") || new Date().toISOString(),
    },
  ];
}

function isStagedForward(value: unknown): value is StagedForward {
  return isRecord(value) && Array.isArray(value.queue) && value.queue.every((item) => isMessage(item?.message));
}

function isMentionRange(value: unknown): value is MentionRange {
  return isRecord(value) && typeof value.user_id === "string" && typeof value.label === "string";
}
