import { applyReadReceipts } from "../../core/messageText/readReceiptsRules.ts";
import type { HistoryCursor, Message } from "../../records/message.ts";
import { buildHistoryWindow, type HistoryWindow, olderPageCursor } from "../history/historyWindow.ts";
import { sortUniqueMessages } from "../messages/messageOrder.ts";
import { compareOrderKeys, type OrderKey, rangeAround } from "./coverageRules.ts";
import {
  type HistoryReading,
  type HistoryTransaction,
  scopeRecord,
  type ScopeRecord,
  type WindowRecord,
} from "./historyDatabase.ts";
import { type MessageRecord, tupleKey } from "./messageRecordRules.ts";

export interface StoredNeighbours {
  /** In thread order. */
  readonly messages: readonly Message[];
  /** What comes next is not stored here, so only the server knows it. */
  readonly gap: boolean;
  /** Where to go on; null at the chat's start or end. */
  readonly cursor: HistoryCursor | null;
}

const PAGE = 100;
const MAX_RECENT_WINDOWS = 12;
/** In the place of a time, the first stands before all times and the last after them. */
const START = " ";
const END: readonly never[] = [];

/** What a chat opens with: its end, or the part that was last on screen. */
export async function storedWindow(
  transaction: HistoryReading,
  account: string,
  conversationId: string,
): Promise<HistoryWindow | undefined> {
  const end = await storedEnd(transaction, account, conversationId);
  if (end?.messages.length) {
    return buildHistoryWindow({ ...end, conversationId, kind: "tail", accessedAt: Date.now() });
  }
  const stored = await transaction.objectStore("windows").get(tupleKey(account, conversationId));
  return stored && wholeWindow(transaction, stored);
}

/** The newest messages, when it is known that they are. */
export async function storedEnd(
  transaction: HistoryReading,
  account: string,
  conversationId: string,
): Promise<StoredNeighbours | undefined> {
  const scope = await scopeRecord(transaction, account, tupleKey(account, conversationId));
  const last =
    scope.tail && (await transaction.objectStore("messages").get(tupleKey(account, conversationId, scope.tail[1])));
  const before = scope.tail && (await neighbours(transaction, account, conversationId, scope.tail, "before"));
  return (
    before && {
      ...before,
      messages: [...before.messages, ...(last?.message ? [withReceipts(last.message, scope)] : [])],
    }
  );
}

export async function recentConversationIds(transaction: HistoryReading, account: string): Promise<string[]> {
  const ids: string[] = [];
  const range = IDBKeyRange.bound([account, 0], [account, Number.MAX_SAFE_INTEGER]);
  for await (const { value } of transaction.objectStore("windows").index("recent").iterate(range, "prev")) {
    if (ids.push(value.metadata.conversationId) === MAX_RECENT_WINDOWS) break;
  }
  return ids;
}

/** The stored messages next to a place, up to a page of them. Undefined where nothing is known of that place. */
export async function neighbours(
  transaction: HistoryReading,
  account: string,
  conversationId: string,
  from: OrderKey,
  direction: "before" | "after",
): Promise<StoredNeighbours | undefined> {
  const scope = await scopeRecord(transaction, account, tupleKey(account, conversationId));
  const range = rangeAround(scope.ranges, from);
  if (!range) return undefined;
  const goesBack = direction === "before";
  const reachesEnd = goesBack
    ? !range.lower
    : Boolean(range.upper && scope.tail && compareOrderKeys(range.upper, scope.tail) === 0);
  const edge = goesBack ? range.lower : range.upper;
  // A range of keys without any is refused.
  if (edge && compareOrderKeys(edge, from) === 0) return { messages: [], gap: !reachesEnd, cursor: null };
  const keys = goesBack
    ? keysBetween(scope.key, range.lower, from, { withoutLast: true })
    : keysBetween(scope.key, from, range.upper, { withoutFirst: true });

  const messages: Message[] = [];
  const index = transaction.objectStore("messages").index("order");
  for await (const { value } of index.iterate(keys, goesBack ? "prev" : "next")) {
    if (value.message) messages.push(withReceipts(value.message, scope));
    if (messages.length === PAGE) break;
  }
  const isLastStored = messages.length < PAGE;
  const furthest = messages.at(-1);
  const next = furthest ? olderPageCursor(furthest) : { beforeId: from[1], beforeCreatedAt: from[0] };
  return {
    messages: goesBack ? messages.reverse() : messages,
    gap: isLastStored && !reachesEnd,
    cursor: isLastStored && reachesEnd ? null : next,
  };
}

/** One batch of a stretch, and where the next one starts. */
export async function messagesBetween(
  transaction: HistoryReading,
  account: string,
  conversationId: string,
  first: OrderKey,
  last: OrderKey,
  withoutFirst: boolean,
): Promise<{ messages: Message[]; next: OrderKey | undefined }> {
  const scope = await scopeRecord(transaction, account, tupleKey(account, conversationId));
  const keys = keysBetween(scope.key, first, last, { withoutFirst });
  const records = await transaction.objectStore("messages").index("order").getAll(keys, PAGE);
  const [, createdAt = "", id = ""] = records.at(-1)?.order ?? [];
  return {
    messages: records.flatMap(({ message }) => (message ? [withReceipts(message, scope)] : [])),
    next: records.length === PAGE ? [createdAt, id] : undefined,
  };
}

/** Both ends included; without one, from the chat's start or to its end. */
export function recordsBetween(
  transaction: HistoryTransaction,
  scope: string,
  first: OrderKey | undefined,
  last: OrderKey | undefined,
): Promise<MessageRecord[]> {
  return transaction
    .objectStore("messages")
    .index("order")
    .getAll(keysBetween(scope, first, last));
}

/** Undefined when a message of it is not here, which would leave a gap that nobody sees. */
async function wholeWindow(
  transaction: HistoryReading,
  { scope: key, account, metadata, ids }: WindowRecord,
): Promise<HistoryWindow | undefined> {
  const store = transaction.objectStore("messages");
  const records = await Promise.all(ids.map((id) => store.get(tupleKey(account, metadata.conversationId, id))));
  if (!records.every((record) => record)) return undefined;
  const scope = await scopeRecord(transaction, account, key);
  const messages = sortUniqueMessages(
    records.flatMap((record) => (record?.message ? [withReceipts(record.message, scope)] : [])),
  );
  return messages.length > 0 ? buildHistoryWindow({ ...metadata, messages, cursor: metadata.olderCursor }) : undefined;
}

function withReceipts(message: Message, { account, reads }: ScopeRecord): Message {
  return applyReadReceipts(message, { account, reads });
}

function keysBetween(
  scope: string,
  first: OrderKey | undefined,
  last: OrderKey | undefined,
  { withoutFirst = false, withoutLast = false } = {},
): IDBKeyRange {
  // A message of which only a change is known has an empty time, and is left out.
  const lower = first ? [scope, ...first] : [scope, START];
  return IDBKeyRange.bound(lower, last ? [scope, ...last] : [scope, END], withoutFirst, withoutLast);
}
