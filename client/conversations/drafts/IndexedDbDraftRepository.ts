import { isRecord } from "../../../shared/untrusted.ts";
import type { MentionRange } from "../../core/messageText/composerSnapshot.ts";
import { isMessage } from "../../records/message.ts";
import { type ComposerDraft, NO_FILES, type StagedForward } from "./composerDraft.ts";

export interface StoredDraft {
  /** A `draftId`. */
  id: string;
  draft: ComposerDraft;
  lostAttachments?: boolean;
}

/** Operations take effect in the order of their calls. */
export interface DraftRepository {
  loadUserDrafts(userId: string): Promise<StoredDraft[]>;
  /** A later text, which another tab has written, stays. */
  putDraft(userId: string, id: string, draft: ComposerDraft): Promise<void>;
  /** Only what this tab has read or written last. */
  deleteDraft(userId: string, id: string): Promise<void>;
  /** Files that belong to something other than a draft. An empty list deletes them. */
  putFiles(userId: string, owner: string, files: readonly File[]): Promise<void>;
  loadFiles(userId: string, owner: string): Promise<File[]>;
  /** All files too. */
  clearUserDrafts(userId: string): Promise<void>;
}

type Stamped = Pick<ComposerDraft, "revision" | "updatedAt">;

const DATABASE = "velmo-local-conversation-drafts";
const STORE = "drafts";
const BY_USER = "by_user";
const SCHEMA_VERSION = 1;
const JUST_NOW_MS = 1000;

const importAttachmentCode = () => import("./attachmentRecords.ts");
let attachmentCode: Awaited<ReturnType<typeof importAttachmentCode>> | undefined;

/** Ahead of what may have to be stored while its page is being left, which has no time for it then. */
export async function loadAttachmentCode() {
  return (attachmentCode ??= await importAttachmentCode());
}

/** A draft's files lie in a record beside it, so that a typed letter doesn't write twelve photos again. */
export class IndexedDbDraftRepository implements DraftRepository {
  #opening: Promise<IDBDatabase> | null = null;
  /** While the code for files is on its way every operation waits, so that none overtakes one that needs it. */
  #turn: Promise<unknown> = Promise.resolve();
  readonly #writtenFiles = new Map<string, readonly File[]>();
  /** By key, what this tab has read or written last. */
  readonly #knownStamps = new Map<string, string>();

  async loadUserDrafts(userId: string): Promise<StoredDraft[]> {
    const { result: records } = await this.#transact("readonly", (store) => store.index(BY_USER).getAll(userId));
    const drafts: StoredDraft[] = [];
    for (const record of records) {
      const stored = deserializeDraftRecord(record);
      if (!stored?.id) continue;
      this.#knownStamps.set(record.key, stampOf(record));
      if (record.attachmentCount > 0) {
        const code = await loadAttachmentCode();
        const place = placeOfFiles(record.key);
        const files = code.filesOfRecords(records.find(({ key }) => key === place)?.attachments);
        if (files.length < record.attachmentCount) {
          stored.lostAttachments = true;
          // A sent picture stays in its message when the one that was to replace it is lost.
          stored.draft.removedAttachmentIds &&= code.replacedIds(files);
        } else this.#writtenFiles.set(place, files);
        stored.draft.attachments = files;
      }
      drafts.push(stored);
    }
    return drafts;
  }

  async putDraft(userId: string, id: string, { attachments, ...words }: ComposerDraft): Promise<void> {
    const key = draftKey(userId, id);
    const attachmentCount = attachments.length;
    const record = { key, schemaVersion: SCHEMA_VERSION, userId, conversationId: id, ...words, attachmentCount };
    let isOvertaken = false;
    await this.#transact("readwrite", (store) => {
      function put() {
        store.put(record);
        store.transaction.commit();
      }
      // Nothing is later than that, and a page that is being left does not live to see an answer.
      const isTypedJustNow = Date.now() - Date.parse(words.updatedAt) < JUST_NOW_MS;
      if (isTypedJustNow) return put();
      const held = store.get(key);
      held.onsuccess = () => {
        isOvertaken = held.result?.updatedAt > words.updatedAt;
        if (!isOvertaken) put();
      };
    });
    if (isOvertaken) return;
    this.#knownStamps.set(key, stampOf(words));
    // Apart, so that the words are saved even when the device has no room for the files.
    if (this.#writtenFiles.get(placeOfFiles(key)) !== attachments) await this.putFiles(userId, id, attachments);
  }

  async deleteDraft(userId: string, id: string): Promise<void> {
    const key = draftKey(userId, id);
    const place = placeOfFiles(key);
    await this.#transact("readwrite", (store) => {
      const held = store.get(key);
      held.onsuccess = () => {
        if (!held.result || stampOf(held.result) !== this.#knownStamps.get(key)) return;
        store.delete(key);
        store.delete(place);
        this.#writtenFiles.delete(place);
      };
    });
  }

  async putFiles(userId: string, owner: string, files: readonly File[]): Promise<void> {
    const key = placeOfFiles(draftKey(userId, owner));
    if (files.length > 0 && !attachmentCode) this.#turn = Promise.allSettled([this.#turn, loadAttachmentCode()]);
    this.#writtenFiles.set(key, files);
    try {
      await this.#write((store) => {
        if (files.length === 0) return store.delete(key);
        if (!attachmentCode) throw new Error("The code for attachments did not load");
        return store.put({ key, userId, attachments: attachmentCode.recordsOfFiles(files) });
      });
    } catch (error) {
      this.#writtenFiles.delete(key);
      throw error;
    }
  }

  async loadFiles(userId: string, owner: string): Promise<File[]> {
    const request = await this.#transact("readonly", (store) => store.get(placeOfFiles(draftKey(userId, owner))));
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
    const request = indexedDB.open(DATABASE, 1);
    request.onupgradeneeded = () => {
      request.result.createObjectStore(STORE, { keyPath: "key" }).createIndex(BY_USER, "userId");
    };
    request.onerror = () => reject(request.error ?? new Error("IndexedDB open failed"));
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

function placeOfFiles(key: string): string {
  return `${key}#files`;
}

function stampOf({ revision, updatedAt }: Stamped): string {
  return `${revision} ${updatedAt}`;
}

function deserializeDraftRecord(record: unknown): StoredDraft | null {
  if (!isRecord(record) || record.schemaVersion !== SCHEMA_VERSION) return null;
  const text = (field: string) => (typeof record[field] === "string" ? record[field] : "");
  const id = text("conversationId");
  const kind = /#(\w+)/.exec(id)?.[1];
  const mode = kind === "forward" ? kind : kind ? "edit" : "compose";
  const { sticker, removedAttachmentIds, forward, replyTarget, quotes, place } = record;
  if (mode === "forward" && !isStagedForward(forward)) return null;
  return {
    id,
    draft: {
      mode,
      body: text("body"),
      mentions: Array.isArray(record.mentions) ? record.mentions.filter(isMentionRange) : [],
      replyToMessageId: mode === "compose" ? text("replyToMessageId") : "",
      replyTarget: isMessage(replyTarget) ? replyTarget : undefined,
      editingMessageId: mode === "edit" ? text("editingMessageId") : "",
      editedBody: mode === "edit" ? text("editedBody") : undefined,
      attachments: NO_FILES,
      sticker: isRecord(sticker) && typeof sticker.id === "string" ? { ...sticker, id: sticker.id } : undefined,
      removedAttachmentIds: Array.isArray(removedAttachmentIds) ? removedAttachmentIds : undefined,
      forward: isStagedForward(forward) ? forward : undefined,
      quotes: Array.isArray(quotes) ? quotes : undefined,
      place: place === "aside" || place === "sending" ? place : undefined,
      failedRequestId: text("failedRequestId") || undefined,
      revision: typeof record.revision === "number" ? record.revision : 1,
      textId: text("textId"),
      updatedAt: text("updatedAt") || new Date().toISOString(),
    },
  };
}

function isStagedForward(value: unknown): value is StagedForward {
  return isRecord(value) && Array.isArray(value.queue) && value.queue.every((item) => isMessage(item?.message));
}

function isMentionRange(value: unknown): value is MentionRange {
  return isRecord(value) && typeof value.user_id === "string" && typeof value.label === "string";
}
