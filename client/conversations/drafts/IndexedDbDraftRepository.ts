import { isRecord } from "../../../shared/untrusted.ts";
import type { MentionRange } from "../../core/messageText/composerSnapshot.ts";
import { isMessage } from "../../records/message.ts";
import { type ComposerDraft, NO_FILES, type StagedForward } from "./composerDraft.ts";

/**
 * A draft as a tab has written it. A page that is being left can't look what others have written, so every write has a
 * name of its own, and takes away only what its tab has seen.
 */
export interface DraftVersion {
  /** A `draftId`. */
  id: string;
  /** Up to the point it names the place of the files, which all versions with the same files share. */
  version: string;
  draft: ComposerDraft;
  lostAttachments?: boolean;
}

/** Operations take effect in the order of their calls. */
export interface DraftRepository {
  loadUserDrafts(userId: string): Promise<DraftVersion[]>;
  putDraft(userId: string, fresh: DraftVersion, seen: readonly string[]): Promise<void>;
  deleteDraft(userId: string, id: string, seen: readonly string[]): Promise<void>;
  /** Files that belong to something other than a draft. An empty list deletes them. */
  putFiles(userId: string, owner: string, files: readonly File[]): Promise<void>;
  loadFiles(userId: string, owner: string): Promise<File[]>;
  /** All files too. */
  clearUserDrafts(userId: string): Promise<void>;
}

interface StoredFiles {
  /** Null when they have to be written again. */
  written: readonly File[] | null;
  isSafe: boolean;
}

const DATABASE = "velmo-local-conversation-drafts";
const STORE = "drafts";
const BY_USER = "by_user";
const SCHEMA_VERSION = 1;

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
  /** By their place, the last ones that were to lie there. */
  readonly #files = new Map<string, StoredFiles>();

  constructor() {
    // Files that are not on the device yet would go with the page.
    globalThis.window?.addEventListener("beforeunload", (event) => {
      if (![...this.#files.values()].every(({ isSafe }) => isSafe)) event.preventDefault();
    });
  }

  async loadUserDrafts(userId: string): Promise<DraftVersion[]> {
    const request = await this.#transact("readonly", (store) => store.index(BY_USER).getAll(userId));
    const drafts: DraftVersion[] = [];
    for (const record of request.result) {
      const held = deserializeDraftRecord(record);
      if (!held?.id) continue;
      if (record.attachmentCount > 0) {
        const code = await loadAttachmentCode();
        const owner = filesOwner(held.id, held.version);
        const place = filesKey(userId, owner);
        const filesRead = (isWanted: (key: string) => boolean) =>
          code.filesOfRecords(request.result.find(({ key, attachments }) => attachments && isWanted(key))?.attachments);
        // By now another tab may have taken them along.
        let files = filesRead((key) => key === place);
        // They were still on their way.
        if (files.length === 0) files = await this.loadFiles(userId, owner);
        if (files.length < record.attachmentCount) {
          held.lostAttachments = true;
          // Those that they were to replace go only once they are here.
          if (files.length === 0) files = filesRead((key) => key.startsWith(`${draftKey(userId, held.id, "")}@`));
          // A sent picture stays in its message when the one that was to replace it is lost.
          held.draft.removedAttachmentIds &&= code.replacedIds(files);
        } else this.#files.set(place, { written: files, isSafe: true });
        held.draft.attachments = files;
      }
      drafts.push(held);
    }
    // Files that are missing have mostly gone on with another tab's version, which therefore comes first.
    return drafts.sort((one, other) => Number(!!one.lostAttachments) - Number(!!other.lostAttachments));
  }

  async putDraft(userId: string, { id, version, draft }: DraftVersion, seen: readonly string[]): Promise<void> {
    const { attachments, ...words } = draft;
    const key = draftKey(userId, id, version);
    const record = { key, schemaVersion: SCHEMA_VERSION, userId, conversationId: id, version, ...words };
    const owner = filesOwner(id, version);
    const place = filesKey(userId, owner);
    const hasFiles = attachments.length > 0;
    // Apart, so that the words are saved even when the device has no room for the files.
    await Promise.all([
      this.#write((store) => {
        for (const old of seen) store.delete(draftKey(userId, id, old));
        store.put({ ...record, attachmentCount: attachments.length });
      }),
      hasFiles && this.#files.get(place)?.written !== attachments && this.putFiles(userId, owner, attachments),
    ]);
    const left = seen.filter((old) => filesOwner(id, old) !== owner);
    if (!hasFiles && left.length === 0) return;
    const kept = await this.#leaveFiles(userId, id, left);
    // Another tab that had them too may have finished with them.
    if (hasFiles && !kept.includes(place)) await this.putFiles(userId, owner, attachments);
  }

  async deleteDraft(userId: string, id: string, seen: readonly string[]): Promise<void> {
    await this.#write((store) => seen.forEach((old) => store.delete(draftKey(userId, id, old))));
    await this.#leaveFiles(userId, id, seen);
  }

  /** Files go with the last version that has them, which may be another tab's. Returns the keys that were there. */
  async #leaveFiles(userId: string, id: string, left: readonly string[]): Promise<IDBValidKey[]> {
    for (const old of left) this.#files.delete(filesKey(userId, filesOwner(id, old)));
    const prefix = `${userId}:${id}`;
    const request = await this.#transact("readwrite", (store) => {
      const all = store.getAllKeys(IDBKeyRange.bound(prefix, `${prefix}A`));
      all.onsuccess = () => {
        const keys = all.result.map(String);
        for (const key of keys) {
          const owner = /(.*)#files$/.exec(key)?.[1];
          if (owner && !keys.some((other) => other === owner || other.startsWith(`${owner}.`))) store.delete(key);
        }
      };
      return all;
    });
    return request.result;
  }

  async putFiles(userId: string, owner: string, files: readonly File[]): Promise<void> {
    const key = filesKey(userId, owner);
    if (files.length > 0 && !attachmentCode) this.#turn = Promise.allSettled([this.#turn, loadAttachmentCode()]);
    const state: StoredFiles = { written: files, isSafe: files.length === 0 };
    this.#files.set(key, state);
    try {
      await this.#write((store) => {
        if (files.length === 0) return store.delete(key);
        if (!attachmentCode) throw new Error("The code for attachments did not load");
        return store.put({ key, userId, attachments: attachmentCode.recordsOfFiles(files) });
      });
      state.isSafe = true;
    } catch (error) {
      state.written = null;
      throw error;
    }
  }

  async loadFiles(userId: string, owner: string): Promise<File[]> {
    const request = await this.#transact("readonly", (store) => store.get(filesKey(userId, owner)));
    return (await loadAttachmentCode()).filesOfRecords(request.result?.attachments);
  }

  async clearUserDrafts(userId: string): Promise<void> {
    this.#files.clear();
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

function draftKey(userId: string, id: string, version: string): string {
  return `${userId}:${id}${version && `@${version}`}`;
}

export function placeOfFiles(version: string): string {
  return version.split(".", 1)[0] ?? "";
}

/** Earlier versions of the application have left drafts without a name. */
function filesOwner(id: string, version: string): string {
  const place = placeOfFiles(version);
  return place ? `${id}@${place}` : id;
}

function filesKey(userId: string, owner: string): string {
  return `${userId}:${owner}#files`;
}

function deserializeDraftRecord(record: unknown): DraftVersion | null {
  if (!isRecord(record) || record.schemaVersion !== SCHEMA_VERSION) return null;
  const text = (field: string) => (typeof record[field] === "string" ? record[field] : "");
  const id = text("conversationId");
  const kind = /#(\w+)/.exec(id)?.[1];
  const mode = kind === "forward" || kind === "voice" ? kind : kind ? "edit" : "compose";
  const { sticker, removedAttachmentIds, forward } = record;
  if (mode === "forward" && !isStagedForward(forward)) return null;
  return {
    id,
    version: text("version"),
    draft: {
      mode,
      body: text("body"),
      mentions: Array.isArray(record.mentions) ? record.mentions.filter(isMentionRange) : [],
      replyToMessageId: mode === "compose" ? text("replyToMessageId") : "",
      editingMessageId: mode === "edit" ? text("editingMessageId") : "",
      editedBody: mode === "edit" ? text("editedBody") : undefined,
      attachments: NO_FILES,
      sticker: isRecord(sticker) && typeof sticker.id === "string" ? { ...sticker, id: sticker.id } : undefined,
      removedAttachmentIds: Array.isArray(removedAttachmentIds) ? removedAttachmentIds : undefined,
      forward: isStagedForward(forward) ? forward : undefined,
      failedRequestId: text("failedRequestId") || undefined,
      correctedRequestId: text("correctedRequestId") || undefined,
      revision: typeof record.revision === "number" ? record.revision : 1,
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
