import { type DBSchema, deleteDB, type IDBPDatabase, type IDBPTransaction, openDB } from "idb";
import type { HistoryWindow } from "../history/historyWindow.ts";
import type { OrderKey, PageExtent, Span } from "./coverageRules.ts";
import type { MessageRecord } from "./messageRecordRules.ts";

export interface AccountRecord {
  readonly key: string;
  /** The revision of its last clearing: whatever began before that is void. */
  readonly epoch: number;
  readonly revision: number;
  readonly bytes: number;
}

/** What is known of one chat of one account; its messages have records of their own. */
export interface ScopeRecord {
  readonly key: string;
  readonly account: string;
  readonly epoch: number;
  /** Stretches of which every message is stored. */
  readonly ranges: readonly Span<OrderKey>[];
  /** The chat's newest message, as long as that is known. */
  readonly tail?: OrderKey;
  readonly pages: readonly PageExtent[];
  /** How far each of the others has read. */
  readonly reads: Readonly<Record<string, { read_at: string; group: boolean }>>;
  readonly bytes: number;
  readonly coverageVersion: typeof COVERAGE_VERSION;
}

/** The part of a chat that was last on screen. */
export interface WindowRecord {
  readonly key: string;
  readonly scope: string;
  readonly account: string;
  readonly metadata: Omit<HistoryWindow, "messages">;
  readonly ids: readonly string[];
}

interface HistorySchema extends DBSchema {
  accounts: { key: string; value: AccountRecord };
  scopes: { key: string; value: ScopeRecord };
  messages: { key: string; value: MessageRecord; indexes: { order: [string, string, string] } };
  windows: { key: string; value: WindowRecord; indexes: { recent: [string, number] } };
}

type StoreName = "accounts" | "scopes" | "messages" | "windows";
export type HistoryTransaction = IDBPTransaction<HistorySchema, StoreName[], "readwrite">;
export type HistoryReading = IDBPTransaction<HistorySchema, StoreName[], "readonly">;

export const HISTORY_DATABASE = "velmo.history.v1";

const COVERAGE_VERSION = 2;
const STORES: StoreName[] = ["accounts", "scopes", "messages", "windows"];
const OPENING_PATIENCE_MS = 3000;

export class HistoryDatabase {
  readonly #name: string;
  #opening: Promise<IDBPDatabase<HistorySchema>> | null = null;

  constructor(name = HISTORY_DATABASE) {
    this.#name = name;
  }

  /** All or nothing: when `work` fails, none of it is stored. */
  async write<Result>(work: (transaction: HistoryTransaction) => Promise<Result>): Promise<Result> {
    const transaction = (await this.#open()).transaction(STORES, "readwrite", { durability: "relaxed" });
    return settled(transaction, work(transaction));
  }

  async read<Result>(work: (transaction: HistoryReading) => Promise<Result>): Promise<Result> {
    const transaction = (await this.#open()).transaction(STORES, "readonly");
    return settled(transaction, work(transaction));
  }

  async close(): Promise<void> {
    const database = await this.#opening?.catch(() => null);
    this.#opening = null;
    database?.close();
  }

  /** For what must not stay, when it cannot be taken out by itself. */
  async drop(): Promise<void> {
    await this.close();
    await deleteDB(this.#name);
  }

  #open(): Promise<IDBPDatabase<HistorySchema>> {
    const forget = () => {
      this.#opening = null;
    };
    if (!this.#opening) {
      this.#opening = openInTime(this.#name, forget);
      this.#opening.catch(forget);
    }
    return this.#opening;
  }
}

export async function accountRecord(
  transaction: HistoryReading | HistoryTransaction,
  key: string,
): Promise<AccountRecord> {
  return (await transaction.objectStore("accounts").get(key)) ?? { key, epoch: 0, revision: 0, bytes: 0 };
}

export async function scopeRecord(
  transaction: HistoryReading | HistoryTransaction,
  account: string,
  key: string,
): Promise<ScopeRecord> {
  const stored = await transaction.objectStore("scopes").get(key);
  const blank: ScopeRecord = {
    key,
    account,
    epoch: 0,
    ranges: [],
    pages: [],
    reads: {},
    bytes: 0,
    coverageVersion: COVERAGE_VERSION,
  };
  if (stored?.coverageVersion === COVERAGE_VERSION) return { ...blank, ...stored };
  return { ...blank, epoch: stored?.epoch ?? 0, bytes: stored?.bytes ?? 0 };
}

async function openInTime(name: string, onClosed: () => void): Promise<IDBPDatabase<HistorySchema>> {
  if (typeof indexedDB === "undefined") throw new Error("IndexedDB unavailable");
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error("History database blocked")), OPENING_PATIENCE_MS);
  });
  const opening = openDB<HistorySchema>(name, 1, {
    upgrade(database) {
      database.createObjectStore("accounts", { keyPath: "key" });
      database.createObjectStore("scopes", { keyPath: "key" });
      database.createObjectStore("messages", { keyPath: "key" }).createIndex("order", "order");
      const windows = database.createObjectStore("windows", { keyPath: "key" });
      windows.createIndex("recent", ["account", "metadata.accessedAt"]);
    },
    blocking(_current, _blocked, event) {
      (event.target as IDBDatabase).close();
      onClosed();
    },
    terminated: onClosed,
  });
  try {
    return await Promise.race([opening, late]);
  } catch (error) {
    opening.then(
      (database) => database.close(),
      () => {},
    );
    throw error;
  } finally {
    clearTimeout(timer);
  }
}

async function settled<Result>(
  transaction: { readonly done: Promise<void>; abort(): void },
  work: Promise<Result>,
): Promise<Result> {
  const finished = work.catch((error: unknown) => {
    try {
      transaction.abort();
    } catch {
      // The database has ended it already.
    }
    throw error;
  });
  return (await Promise.all([finished, transaction.done]))[0];
}
