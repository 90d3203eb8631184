import { type IDBPDatabase, type IDBPTransaction, openDB } from "idb";
import { asRecord } from "../../../shared/untrusted.ts";
import type { MediaKind, Revised } from "./mediaKind.ts";

const SETTINGS = "settings";

type Transaction = IDBPTransaction<unknown, string[], "readwrite">;

/** One account's setting and its file on this device, for the next start and for times without a network. */
export class MediaCache<Setting extends Revised> {
  readonly #kind: MediaKind<Setting>;
  readonly #account: string;

  constructor(kind: MediaKind<Setting>, account: string) {
    this.#kind = kind;
    this.#account = account;
  }

  read(): Promise<{ setting: Setting; blob?: Blob } | undefined> {
    return this.#transact(async (transaction) => {
      const setting = await this.#storedSetting(transaction);
      if (!setting) return undefined;
      const id = this.#kind.fileIdOf(setting);
      const { blob } = asRecord(id && (await this.#files(transaction).get([this.#account, id])));
      return { setting, blob: blob instanceof Blob ? blob : undefined };
    });
  }

  /** Compares and writes in one transaction, so a window that is behind never overwrites a newer revision. */
  save(setting: Setting, blob: Blob | undefined, stillCurrent: () => boolean): Promise<void> {
    return this.#transact(async (transaction) => {
      const stored = await this.#storedSetting(transaction);
      if (!stillCurrent() || (stored && stored.revision > setting.revision)) return;
      const id = this.#kind.fileIdOf(setting);
      if (stored && this.#kind.fileIdOf(stored) !== id) await this.#deleteFiles(transaction);
      await transaction.objectStore(SETTINGS).put({ account: this.#account, [this.#kind.field]: setting });
      if (id && blob) await this.#files(transaction).put({ key: [this.#account, id], blob });
    });
  }

  clear(): Promise<void> {
    return this.#transact(async (transaction) => {
      await this.#deleteFiles(transaction);
      await transaction.objectStore(SETTINGS).delete(this.#account);
    });
  }

  /** A damaged row counts as none: the next save replaces it. */
  async #storedSetting(transaction: Transaction): Promise<Setting | undefined> {
    const setting = asRecord(await transaction.objectStore(SETTINGS).get(this.#account))[this.#kind.field];
    return this.#kind.isSetting(setting) ? setting : undefined;
  }

  #files(transaction: Transaction) {
    return transaction.objectStore(this.#kind.fileStore);
  }

  #deleteFiles(transaction: Transaction): Promise<void> {
    // A list sorts after every text, so the range holds all ids of the account.
    return this.#files(transaction).delete(IDBKeyRange.bound([this.#account], [this.#account, []]));
  }

  /** The connection is closed at once, so that another window can upgrade the database. */
  async #transact<Result>(work: (transaction: Transaction) => Promise<Result>): Promise<Result> {
    const database = await this.#open();
    try {
      const transaction = database.transaction([SETTINGS, this.#kind.fileStore], "readwrite");
      const [result] = await Promise.all([work(transaction), transaction.done]);
      return result;
    } finally {
      database.close();
    }
  }

  #open(): Promise<IDBPDatabase> {
    return openDB(this.#kind.database, 1, {
      upgrade: (database) => {
        database.createObjectStore(SETTINGS, { keyPath: "account" });
        database.createObjectStore(this.#kind.fileStore, { keyPath: "key" });
      },
    });
  }
}
