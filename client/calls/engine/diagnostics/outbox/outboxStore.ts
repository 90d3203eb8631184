/*
 * Keeps the outbox's entries in IndexedDB, one record each, behind an interface that reads and
 * writes the whole list as text. A write is compared with the list this window last read or wrote,
 * and only the difference goes to the database. The same transaction then trims what all windows
 * have stored together, and the leftovers mark is set from what remains.
 */
import { type IDBPDatabase, openDB } from "idb";
import { asList } from "../../../../../shared/untrusted.ts";
import { writeStored } from "../../../../core/storage/webStorage.ts";
import type { OutboxStore } from "./diagnosticsOutbox.ts";
import { HAS_LEFTOVERS_KEY } from "./leftovers.ts";
import {
  countEvents,
  diffOutboxRecords,
  isStoredOutboxRecord,
  MAX_OUTBOX_EVENTS,
  type OutboxEntry,
  outboxRecordKey,
} from "./outboxRules.ts";

const DATABASE = "velmo.call-diagnostic-outbox.v1";
const PENDING = "pending";

/** Every window has an outbox of its own over the same database, so each writes only what it has changed. */
export function createIndexedDbOutboxStore(): OutboxStore {
  let opening: Promise<IDBPDatabase> | undefined;
  let lastStored: OutboxEntry[] = [];
  // Opened at first use, and shared by calls that come while it is still opening.
  const database = () => (opening ??= open());

  return {
    async getItem() {
      const records: unknown[] = await (await database()).getAll(PENDING);
      // The database orders by key, in which event 10 comes before event 2.
      lastStored = records.filter(isStoredOutboxRecord).sort(oldestFirst);
      return JSON.stringify(lastStored);
    },

    async setItem(text) {
      const entries = asList(JSON.parse(text)).filter(isStoredOutboxRecord);
      const { removedKeys, changed } = diffOutboxRecords(lastStored, entries);
      const { store, done } = (await database()).transaction(PENDING, "readwrite");

      async function trim(): Promise<number> {
        // Both lists come back in key order, so a record and its key have the same index.
        const [keys, records] = await Promise.all([store.getAllKeys(), store.getAll() as Promise<unknown[]>]);
        const kept = records.filter(isStoredOutboxRecord).sort(oldestFirst);
        while (countEvents(kept) > MAX_OUTBOX_EVENTS) kept.shift();
        // Records that fail the check are not among the kept ones, so they are deleted as well.
        const isKept = (record: unknown) => kept.some((entry) => entry === record);
        await Promise.all(keys.filter((_, index) => !isKept(records[index])).map((key) => store.delete(key)));
        return kept.length;
      }

      const edits = [
        ...removedKeys.map((key) => store.delete(key)),
        ...changed.map((entry) => store.put(entry, outboxRecordKey(entry))),
      ];
      // The edits were requested before `trim` reads, and a transaction serves its requests in
      // order, so the trim counts them too.
      const [left] = await Promise.all([trim(), done, ...edits]);
      // Set only after the commit: when a write fails, the next one is still compared with the
      // older list.
      lastStored = entries;
      writeStored(HAS_LEFTOVERS_KEY, left > 0 ? "1" : null);
    },
  };
}

function open(): Promise<IDBPDatabase> {
  return new Promise((resolve, reject) => {
    openDB(DATABASE, 1, {
      upgrade: (database) => void database.createObjectStore(PENDING),
      blocked: () => reject(new Error("diagnostic_store_blocked")),
    }).then(resolve, reject);
  });
}

function oldestFirst(first: OutboxEntry, second: OutboxEntry): number {
  return first.at - second.at;
}
