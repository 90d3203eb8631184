import { isRecord } from "../../../shared/untrusted.ts";
import type { MentionRange } from "../../core/messageText/composerSnapshot.ts";
import type { ComposerDraft } from "./composerDraft.ts";

/** Operations take effect in the order of their calls. */
export interface DraftRepository {
  loadUserDrafts(userId: string): Promise<Map<string, ComposerDraft>>;
  putDraft(userId: string, conversationId: string, draft: ComposerDraft): Promise<void>;
  deleteDraft(userId: string, conversationId: string): Promise<void>;
  clearUserDrafts(userId: string): Promise<void>;
}

interface StoredComposerDraft extends ComposerDraft {
  key: string;
  schemaVersion: number;
  userId: string;
  conversationId: string;
  stickerId: string;
  attachments: unknown[];
}

const DATABASE = "velmo-local-conversation-drafts";
const STORE = "drafts";
const BY_USER = "by_user";
const SCHEMA_VERSION = 1;

export class IndexedDbDraftRepository implements DraftRepository {
  #opening: Promise<IDBDatabase> | null = null;

  async loadUserDrafts(userId: string): Promise<Map<string, ComposerDraft>> {
    const request = await this.#transact("readonly", (store) => store.index(BY_USER).getAll(userId));
    return new Map(request.result.map(deserializeDraftRecord).filter((entry) => entry !== null));
  }

  putDraft(userId: string, conversationId: string, draft: ComposerDraft): Promise<void> {
    return this.#write((store) => store.put(serializeDraftRecord(userId, conversationId, draft)));
  }

  deleteDraft(userId: string, conversationId: string): Promise<void> {
    return this.#write((store) => store.delete(draftKey(userId, conversationId)));
  }

  async clearUserDrafts(userId: string): Promise<void> {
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

function draftKey(userId: string, conversationId: string): string {
  return `${userId}:${conversationId}`;
}

function serializeDraftRecord(userId: string, conversationId: string, draft: ComposerDraft): StoredComposerDraft {
  const key = draftKey(userId, conversationId);
  return { key, schemaVersion: SCHEMA_VERSION, userId, conversationId, stickerId: "", attachments: [], ...draft };
}

function deserializeDraftRecord(record: unknown): [conversationId: string, draft: ComposerDraft] | null {
  if (!isRecord(record) || record.schemaVersion !== SCHEMA_VERSION) return null;
  const text = (field: string) => (typeof record[field] === "string" ? record[field] : "");
  if (!text("conversationId")) return null;
  const mode = record.mode === "edit" ? "edit" : "compose";
  return [
    text("conversationId"),
    {
      mode,
      body: text("body"),
      mentions: Array.isArray(record.mentions) ? record.mentions.filter(isMentionRange) : [],
      replyToMessageId: mode === "compose" ? text("replyToMessageId") : "",
      editingMessageId: mode === "edit" ? text("editingMessageId") : "",
      revision: typeof record.revision === "number" ? record.revision : 1,
      updatedAt: text("updatedAt") || new Date().toISOString(),
    },
  ];
}

function isMentionRange(value: unknown): value is MentionRange {
  return isRecord(value) && typeof value.user_id === "string" && typeof value.label === "string";
}
