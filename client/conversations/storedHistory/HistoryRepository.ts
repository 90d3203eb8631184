import type { ReadReceipt } from "../../core/messageText/readReceiptsRules.ts";
import type { Message } from "../../records/message.ts";
import { whenIdle } from "../deferredWrite.ts";
import type { HistoryWindow } from "../history/historyWindow.ts";
import type { OrderKey } from "./coverageRules.ts";
import { HistoryDatabase, type HistoryReading, type HistoryTransaction } from "./historyDatabase.ts";
import {
  messagesBetween,
  neighbours,
  recentConversationIds,
  storedEnd,
  type StoredNeighbours,
  storedWindow,
} from "./historyReading.ts";
import { type HistoryPage, HistoryWriting } from "./historyWriting.ts";
import type { MessageNews } from "./messageRecordRules.ts";

type Given<News> = News extends MessageNews ? Omit<News, "revision"> : never;

interface QueuedWrite {
  readonly account: string;
  readonly conversationId: string;
  readonly revision: number;
  write(writing: HistoryWriting): Promise<void>;
}

export const HISTORY_BUDGET_BYTES = 512 * 1024 * 1024;

const FLUSH_DELAY_MS = 250;
const FLUSH_BATCH = 100;
/** A reconnection can bring thousands of events at once; a database that takes none of them must not fill the memory. */
const HISTORY_WRITE_QUEUE_MAX = 10_000;

/**
 * The messages that this device has seen, by account and chat, and which stretches of a chat are whole. It is a copy:
 * when the database fails, the repository pauses and everything else goes on without it.
 */
export class HistoryRepository {
  readonly #database: HistoryDatabase;
  readonly #onPaused: (paused: boolean) => void;
  readonly #budget: number;
  #queue: QueuedWrite[] = [];
  #timer: ReturnType<typeof setTimeout> | undefined;
  #flushing: Promise<void> | null = null;
  #lastRevision = 0;
  #paused = false;

  constructor(
    onPaused: (paused: boolean) => void,
    { name = undefined as string | undefined, budget = HISTORY_BUDGET_BYTES } = {},
  ) {
    this.#database = new HistoryDatabase(name);
    this.#onPaused = onPaused;
    this.#budget = budget;
  }

  /** The clock is common to all windows of the app, so their revisions need no counter in the database. */
  beginRead(): number {
    return (this.#lastRevision = Math.max(this.#lastRevision + 1, Date.now() * 1000));
  }

  tell(account: string, conversationId: string, news: Given<MessageNews>, revision = this.beginRead()): void {
    this.#enqueue(account, conversationId, revision, (writing) => writing.apply({ ...news, revision } as MessageNews));
  }

  rememberWindow(account: string, window: HistoryWindow): void {
    this.#enqueue(account, window.conversationId, this.beginRead(), (writing) => writing.writeWindow(window));
  }

  recordReadState(account: string, receipt: ReadReceipt & { conversation_id: string }, group: boolean): void {
    this.#enqueue(account, receipt.conversation_id, this.beginRead(), (writing) => writing.putReceipt(receipt, group));
  }

  /** `revision` is what `beginRead` gave when the page was asked for. */
  commitPage(account: string, conversationId: string, page: HistoryPage): void {
    this.#enqueue(account, conversationId, page.revision, (writing) => writing.putPage(page));
  }

  readWindow(account: string, conversationId: string): Promise<HistoryWindow | undefined> {
    return this.#read((transaction) => storedWindow(transaction, account, conversationId));
  }

  /** The chats that were used last, the most recent one first. */
  async recentConversationIds(account: string): Promise<string[]> {
    return (await this.#read((transaction) => recentConversationIds(transaction, account))) ?? [];
  }

  /** Undefined when the place lies in no whole stretch. */
  readAdjacent(
    account: string,
    conversationId: string,
    from: OrderKey,
    direction: "before" | "after",
  ): Promise<StoredNeighbours | undefined> {
    return this.#read((transaction) => neighbours(transaction, account, conversationId, from, direction));
  }

  readEnd(account: string, conversationId: string): Promise<StoredNeighbours | undefined> {
    return this.#read((transaction) => storedEnd(transaction, account, conversationId));
  }

  /** The stored messages from one to another, both included, in batches. */
  async *visitRange(
    account: string,
    conversationId: string,
    first: OrderKey,
    last: OrderKey,
  ): AsyncGenerator<Message[]> {
    let after: OrderKey | undefined;
    do {
      const start: OrderKey = after ?? first;
      const batch = await this.#read((transaction) =>
        messagesBetween(transaction, account, conversationId, start, last, after !== undefined),
      );
      if (batch) yield batch.messages;
      after = batch?.next;
    } while (after);
  }

  /** Deletes what is stored of one chat or of the whole account. That makes room, so a paused repository goes on. */
  async clear(account: string, conversationId?: string): Promise<void> {
    const revision = this.beginRead();
    this.#queue = this.#queue.filter(
      (queued) =>
        queued.account !== account || (conversationId !== undefined && queued.conversationId !== conversationId),
    );
    try {
      await this.#write(account, (writing) => writing.clear(conversationId, revision));
      this.#setPaused(false);
    } catch (error) {
      this.#pause(error);
      // Whoever signs out leaves nothing behind, whatever has become of the database.
      if (conversationId === undefined) {
        await this.#database.drop().then(
          () => this.#setPaused(false),
          (failure: unknown) => this.#pause(failure),
        );
      }
    }
  }

  /** Those whose sign-out this code was not there for. */
  async clearOthers(account: string): Promise<void> {
    const accounts = await this.#read((transaction) => transaction.objectStore("accounts").getAllKeys());
    for (const other of accounts ?? []) if (other !== account) await this.clear(other);
  }

  async retry(): Promise<void> {
    try {
      await this.#database.write(async (transaction) => {
        const accounts = transaction.objectStore("accounts");
        await accounts.put({ key: "__probe__", epoch: 0, revision: 0, bytes: 0 });
        await accounts.delete("__probe__");
      });
      this.#setPaused(false);
      await globalThis.navigator?.storage?.persist?.().catch(() => false);
    } catch (error) {
      this.#pause(error);
    }
  }

  /** Tells whether everything has been written. */
  async flush(): Promise<boolean> {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    await (this.#flushing ??= this.#writeQueue().finally(() => (this.#flushing = null)));
    return !this.#paused;
  }

  async close(): Promise<void> {
    await this.flush();
    await this.#database.close();
  }

  #enqueue(account: string, conversationId: string, revision: number, write: QueuedWrite["write"]): void {
    if (this.#paused || !account) return;
    this.#queue.push({ account, conversationId, revision, write });
    if (this.#queue.length > HISTORY_WRITE_QUEUE_MAX) this.#pause(new Error("History write backlog full"));
    else this.#timer ??= setTimeout(() => whenIdle(() => void this.flush()), FLUSH_DELAY_MS);
  }

  async #writeQueue(): Promise<void> {
    while (this.#queue.length > 0) {
      const { account = "" } = this.#queue[0] ?? {};
      const end = this.#queue.findIndex((queued, index) => index === FLUSH_BATCH || queued.account !== account);
      const batch = this.#queue.splice(0, end < 0 ? this.#queue.length : end);
      try {
        await this.#write(account, async (writing) => {
          for (const queued of batch) {
            if (await writing.enter(queued.conversationId, queued.revision)) await queued.write(writing);
          }
        });
      } catch (error) {
        this.#pause(error);
      }
    }
  }

  #write(account: string, work: (writing: HistoryWriting) => Promise<void>): Promise<void> {
    return this.#database.write(async (transaction: HistoryTransaction) => {
      const writing = await HistoryWriting.begin(transaction, account);
      await work(writing);
      const { bytes, revision } = await writing.finish();
      this.#lastRevision = Math.max(this.#lastRevision, revision);
      if (bytes > this.#budget) throw new DOMException("Offline history budget reached", "QuotaExceededError");
    });
  }

  /** What has been told must be readable at once. */
  async #read<Result>(work: (transaction: HistoryReading) => Promise<Result>): Promise<Result | undefined> {
    await this.flush();
    if (this.#paused) return undefined;
    try {
      return await this.#database.read(work);
    } catch (error) {
      this.#pause(error);
      return undefined;
    }
  }

  #pause(error: unknown): void {
    console.warn("[history] the device's copy of the history is paused", error);
    this.#queue = [];
    this.#setPaused(true);
  }

  #setPaused(paused: boolean): void {
    if (paused === this.#paused) return;
    this.#paused = paused;
    this.#onPaused(paused);
  }
}
