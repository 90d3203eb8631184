/*
 * Turns pages, live news, receipts and clearings of one account into database writes within a
 * single transaction. A caller begins a writing, enters a chat, hands over its changes and then
 * finishes. Messages and windows go to their stores at once, while the records of the account and
 * its chats gather in private fields until finish puts them. Beside the messages it keeps what is
 * known of a chat: the stretches without gaps (ranges), its end (tail) and the parts that pages
 * have told of (pages). Reading relies on these to tell a gap from the chat's real start or end.
 */
import type { ReadReceipt } from "../../core/messageText/readReceiptsRules.ts";
import { isEarlierReadPosition } from "../../core/reading/readPosition.ts";
import { isUnsentMessage, isVisibleMessage, type Message } from "../../records/message.ts";
import { type HistoryWindow, olderPageCursor, THREAD_CACHE_WINDOW_MESSAGES } from "../history/historyWindow.ts";
import { sortUniqueMessages } from "../messages/messageOrder.ts";
import {
  type Bound,
  compareOrderKeys,
  insertExtent,
  isToldSince,
  mergeRanges,
  type OrderKey,
  messageOrderKey,
  type Span,
} from "./coverageRules.ts";
import {
  type AccountRecord,
  accountRecord,
  type HistoryTransaction,
  scopeRecord,
  type ScopeRecord,
} from "./historyDatabase.ts";
import { recordsBetween } from "./historyReading.ts";
import {
  blankRecord,
  type MessageNews,
  type MessageRecord,
  tupleKey,
  withNews,
  withPageCopy,
} from "./messageRecordRules.ts";

/** A page as the server gave it. */
export interface HistoryPage {
  /** Up to the chat's end, up to another message, or somewhere in the middle. */
  readonly kind: "tail" | "before" | "around";
  readonly messages: readonly Message[];
  /** Nothing of the chat comes before it. */
  readonly reachesStart: boolean;
  /** The message that a "before" page ends before. */
  readonly before?: OrderKey;
  readonly revision: number;
}

/** What one transaction changes of one account. */
export class HistoryWriting {
  readonly #transaction: HistoryTransaction;
  #account: AccountRecord;
  /**
   * By scope key. A chat entered again gets the record with its earlier changes, which the store
   * lacks until finish.
   */
  readonly #scopes = new Map<string, ScopeRecord>();
  #conversationId = "";

  static async begin(transaction: HistoryTransaction, account: string): Promise<HistoryWriting> {
    return new HistoryWriting(transaction, await accountRecord(transaction, account));
  }

  private constructor(transaction: HistoryTransaction, account: AccountRecord) {
    this.#transaction = transaction;
    this.#account = account;
  }

  /** Chooses the chat of what follows. False for what began before its history was cleared. */
  async enter(conversationId: string, revision: number): Promise<boolean> {
    this.#conversationId = conversationId;
    const key = tupleKey(this.#account.key, conversationId);
    const scope = this.#scopes.get(key) ?? (await scopeRecord(this.#transaction, this.#account.key, key));
    this.#scopes.set(key, scope);
    this.#account = { ...this.#account, revision: Math.max(this.#account.revision, revision) };
    // Strictly later than both epochs: after a clearing at revision 40, 40 is refused and 41
    // passes.
    return revision > this.#account.epoch && revision > scope.epoch;
  }

  /**
   * Stores one live change of the entered chat. Only a copy that makes a message newly present
   * goes on to move the chat's end.
   */
  async apply(news: MessageNews): Promise<void> {
    const stored = await this.#record(news.id);
    const copy = "copy" in news ? news.copy : undefined;
    // With no record to compare revisions with, the pages decide: if one has told of this place
    // since, the copy is outdated and must not bring the message back.
    const wasDeleted = copy && !stored && isToldSince(this.#scope.pages, messageOrderKey(copy), news.revision);
    if (wasDeleted) return;
    const held = stored ?? blankRecord(this.#account.key, this.#conversationId, news.id);
    const next = withNews(held, news);
    // The same object comes back when the news teaches nothing, so there is nothing to write.
    if (next === held) return;
    await this.#put(next, stored);
    if (!copy || stored?.message || !next.message) return;
    const { tail, ranges } = this.#scope;
    const place = messageOrderKey(copy);
    // Without a known end there is nothing to extend, and a message at or before the end does not
    // move it.
    if (!tail || compareOrderKeys(tail, place) >= 0) return;
    const joins = "follows" in news && news.follows === tail[1];
    // Otherwise one may have been missed in between.
    if (!joins) return this.#change({ tail: undefined });
    // If the end was message 7 and 8 follows it, the stretch from 7 to 8 is joined to the ranges
    // and 8 becomes the end.
    this.#change({ tail: place, ranges: mergeRanges(ranges, { lower: tail, upper: place }) });
    await this.#continueWindow(tail[1], copy);
  }

  /**
   * Takes a page as the whole truth about the stretch it covers: what is stored there but not on
   * the page counts as deleted, unless its record has an equal or later revision.
   */
  async putPage({ kind, messages: given, reachesStart, before, revision }: HistoryPage): Promise<void> {
    const messages = sortUniqueMessages(given.filter((message) => !isUnsentMessage(message)));
    const [first, last] = [messages[0], messages.at(-1)];
    // An empty page tells something only when it reaches the chat's start: then there is nothing
    // before its end.
    if (!last && (kind === "around" || !reachesStart)) return;
    const lower = !reachesStart && first ? messageOrderKey(first) : undefined;
    const upper = before ?? (last && messageOrderKey(last));
    // A tail page has no upper limit, so stored messages later than its last one are checked too.
    const end = kind === "tail" ? undefined : upper;
    // The last number is 0 for a message the page stops before, and 1 for a last message that it
    // holds itself.
    const extent: Span<Bound> = {
      ...(lower && { lower: [...lower, 0] as const }),
      ...(end && { upper: [...end, before ? 0 : 1] as const }),
    };

    const ids = new Set(messages.map(({ id }) => id));
    const told = await recordsBetween(this.#transaction, this.#scope.key, lower, end);
    // Both ends are read, so the message that the page ends before has to be spared. If a page
    // before 9 holds 5, 6 and 8, a stored 7 is gone while 9 stays.
    const gone = told.filter(
      ({ message, order: [, createdAt, id] }) =>
        message && !ids.has(id) && !(before && compareOrderKeys([createdAt, id], before) === 0),
    );
    for (const stored of gone) await this.#put(withPageCopy(stored, null, revision), stored);

    const byId = new Map(told.map((record) => [record.order[2], record]));
    for (const message of messages) {
      // A record of which only a change is known has an empty time, so the read by order misses it
      // and it is looked up by key.
      const stored = byId.get(message.id) ?? (await this.#record(message.id));
      if (!stored && isToldSince(this.#scope.pages, messageOrderKey(message), revision)) continue;
      const held = stored ?? blankRecord(this.#account.key, this.#conversationId, message.id);
      // A message that is not visible is stored like a deleted one, as a record without its
      // content.
      await this.#put(withPageCopy(held, isVisibleMessage(message) ? message : null, revision), stored);
    }

    // Read only now, because each put above has replaced the scope with one that has a new byte
    // count.
    const { pages, ranges, tail } = this.#scope;
    // An empty tail page means an empty chat, so its ranges and its end are dropped.
    this.#change({
      pages: insertExtent(pages, { ...extent, revision }),
      ranges: upper ? mergeRanges(ranges, { ...(lower && { lower }), upper }) : [],
      tail: kind === "tail" ? upper : tail,
    });
  }

  /** A window has no gaps, so it also tells of which stretch every message is here, those that came live included. */
  async writeWindow({ messages, ...metadata }: HistoryWindow): Promise<void> {
    const ids = messages.filter((message) => !isUnsentMessage(message)).map(({ id }) => id);
    const records = await Promise.all(ids.map((id) => this.#record(id)));
    const [first, last] = [records[0]?.message, records.at(-1)?.message];
    // Nothing is written for an empty window, or when a message has no record yet. A deleted
    // message may stand in the middle, but not at either end, where its place is needed.
    if (!first || !last || !records.every((record) => record)) return;
    const { key, ranges, tail } = this.#scope;
    const account = this.#account.key;
    await this.#transaction.objectStore("windows").put({ key, scope: key, account, metadata, ids });
    // Without an older cursor the window begins at the chat's start, so its range gets no lower
    // end.
    this.#change({
      ranges: mergeRanges(ranges, {
        ...(metadata.olderCursor && { lower: messageOrderKey(first) }),
        upper: messageOrderKey(last),
      }),
      tail: metadata.kind === "tail" ? messageOrderKey(last) : tail,
    });
  }

  async putReceipt({ reader_user_id: reader, read_at }: ReadReceipt, group: boolean): Promise<void> {
    const { reads } = this.#scope;
    const held = reads[reader];
    // A reader's position only moves forward; a receipt that comes late changes nothing.
    if (!held || isEarlierReadPosition(held.read_at, read_at)) {
      this.#change({ reads: { ...reads, [reader]: { read_at, group } } });
    }
  }

  /**
   * Forgets one chat, or the whole account when no chat is given. The revision becomes the epoch,
   * by which enter then refuses what began earlier.
   */
  async clear(conversationId: string | undefined, revision: number): Promise<void> {
    const all = startingWith(this.#account.key, ...(conversationId === undefined ? [] : [conversationId]));
    await this.#transaction.objectStore("messages").delete(all);
    await this.#transaction.objectStore("windows").delete(all);
    if (conversationId === undefined) {
      await this.#transaction.objectStore("scopes").delete(all);
      this.#account = { ...this.#account, epoch: revision, revision, bytes: 0 };
    } else {
      // Loads the chat's record, without which its bytes could not be taken off the account's
      // total.
      await this.enter(conversationId, revision);
      const { bytes } = this.#scope;
      this.#account = { ...this.#account, bytes: this.#account.bytes - bytes };
      this.#change({ epoch: revision, bytes: 0, ranges: [], tail: undefined, pages: [], reads: {} });
    }
  }

  async finish(): Promise<AccountRecord> {
    for (const scope of this.#scopes.values()) await this.#transaction.objectStore("scopes").put(scope);
    await this.#transaction.objectStore("accounts").put(this.#account);
    return this.#account;
  }

  /**
   * Exists only after enter has chosen a chat; the methods that change a chat depend on that.
   */
  get #scope(): ScopeRecord {
    return this.#scopes.get(tupleKey(this.#account.key, this.#conversationId)) as ScopeRecord;
  }

  #change(fields: Partial<ScopeRecord>): void {
    this.#scopes.set(this.#scope.key, { ...this.#scope, ...fields });
  }

  #record(id: string): Promise<MessageRecord | undefined> {
    return this.#transaction.objectStore("messages").get(tupleKey(this.#account.key, this.#conversationId, id));
  }

  async #put(record: MessageRecord, stored: MessageRecord | undefined): Promise<void> {
    if (record === stored) return;
    await this.#transaction.objectStore("messages").put(record);
    // Only the difference counts: 900 bytes in place of 700 add 200 to both totals, and a new
    // record adds its full size.
    const growth = record.bytes - (stored?.bytes ?? 0);
    this.#account = { ...this.#account, bytes: this.#account.bytes + growth };
    this.#change({ bytes: this.#scope.bytes + growth });
  }

  /** Chats that nobody opens follow their live messages too. */
  async #continueWindow(followedId: string, { id }: Message): Promise<void> {
    const windows = this.#transaction.objectStore("windows");
    const window = await windows.get(this.#scope.key);
    // Only a stored tail window that ends with the followed message can grow; any other would get
    // a gap.
    if (window?.metadata.kind !== "tail" || window.ids.at(-1) !== followedId) return;
    const ids = [...window.ids, id].slice(-THREAD_CACHE_WINDOW_MESSAGES);
    // When the limit pushes out the oldest id, paging back has to start from the new first
    // message. With room for three, a, b, c and a new d become b, c, d, with the cursor at b.
    const first = ids[0] === window.ids[0] ? null : (await this.#record(ids[0] ?? ""))?.message;
    const olderCursor = first ? olderPageCursor(first) : window.metadata.olderCursor;
    await windows.put({ ...window, ids, metadata: { ...window.metadata, olderCursor, lastMessageId: id } });
  }
}

/** The keys of everything that belongs to an account, or to one of its chats. */
function startingWith(...parts: string[]): IDBKeyRange {
  // Without its closing bracket the key is a prefix of longer ones: for account a, the range takes
  // in ["a","c","m"] but nothing of account ab.
  const prefix = tupleKey(...parts).slice(0, -1);
  return IDBKeyRange.bound(prefix, `${prefix},\uffff`);
}
