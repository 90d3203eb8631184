import type { ConversationSummary } from "../../records/conversation.ts";
import { exchangeSorted } from "../ordering.ts";
import { keepIfSame, keepListIfSame } from "../../records/sameRecord.ts";
import { compareConversations, sortConversationList } from "./listOrder.ts";

/** One entry added (no `before`), replaced, or removed (no `after`). */
export interface EntryChange {
  readonly before?: ConversationSummary;
  readonly after?: ConversationSummary;
}

/**
 * The sorted list with its look-up tables. The tables are changed in place and shared with later states, since
 * copying them would make each event cost as much as the list is long: select from them, never compare them.
 */
export interface ListIndex {
  readonly conversations: readonly ConversationSummary[];
  readonly byId: Map<string, ConversationSummary>;
  /** Ids of the link entries that open a chat, by that chat's id. */
  readonly linkIdsByTarget: Map<string, Set<string>>;
  readonly revision: number;
  /** The changes that led to `revision`, one revision each, so that what derives from the list can follow by steps. */
  readonly recentChanges: readonly EntryChange[];
}

const REMEMBERED_CHANGES = 128;

export function emptyListIndex(): ListIndex {
  return { conversations: [], byId: new Map(), linkIdsByTarget: new Map(), revision: 0, recentChanges: [] };
}

/** The chat's own entry and the link entries that open it. */
export function entriesShowing(index: ListIndex, conversationId: string): ConversationSummary[] {
  const ids = [conversationId, ...(index.linkIdsByTarget.get(conversationId) ?? [])];
  return ids.flatMap((id) => index.byId.get(id) ?? []);
}

/** Puts one entry in its place, or removes it when `entry` is missing. */
export function withEntry(index: ListIndex, id: string, entry: ConversationSummary | undefined): ListIndex {
  const before = index.byId.get(id);
  const after = entry && keepIfSame(before, entry);
  if (after === before) return index;
  if (before) unregister(index, before);
  if (after) register(index, after);
  return {
    ...index,
    conversations: exchangeSorted(index.conversations, before, after, compareConversations),
    revision: index.revision + 1,
    recentChanges: [...index.recentChanges.slice(1 - REMEMBERED_CHANGES), { before, after }],
  };
}

/** Replaces the whole list. Entries that say the same keep their objects, and an unchanged list stays the same list. */
export function withEntries(index: ListIndex, entries: Iterable<ConversationSummary>): ListIndex {
  const next = emptyListIndex();
  for (const entry of entries) register(next, keepIfSame(index.byId.get(entry.id), entry));
  const sorted = sortConversationList(next.byId.values());
  if (keepListIfSame(index.conversations, sorted) !== sorted) return index;
  return { ...next, conversations: sorted, revision: index.revision + 1 };
}

function register({ byId, linkIdsByTarget }: ListIndex, entry: ConversationSummary) {
  byId.set(entry.id, entry);
  const target = entry.open_conversation_id;
  if (target && target !== entry.id) {
    linkIdsByTarget.set(target, (linkIdsByTarget.get(target) ?? new Set<string>()).add(entry.id));
  }
}

function unregister({ byId, linkIdsByTarget }: ListIndex, entry: ConversationSummary) {
  byId.delete(entry.id);
  if (entry.open_conversation_id) linkIdsByTarget.get(entry.open_conversation_id)?.delete(entry.id);
}
