/*
 * Derives the sidebar's chats and the unread counters from the sorted list, without going through
 * the whole list after each event. A projection has two ways to its value: from all entries, or
 * from the value held and one changed entry. followList picks between them by comparing the
 * revision it last saw with the list's, then replays the remembered changes in order. The
 * selection and the user facts are fixed when a projection is made, so a change of either needs a
 * new projection and a new follower.
 */
import type { ConversationSummary } from "../../records/conversation.ts";
import type { SidebarFilter } from "../../frame/navigation/navigationState.ts";
import { layoutTolerantQueryVariants } from "../display/layoutTolerantQuery.ts";
import { isServiceChatForMe } from "../display/serviceChats.ts";
import type { UserFacts } from "../display/userFacts.ts";
import { exchangeSorted } from "../ordering.ts";
import { keepIfSame } from "../../records/sameRecord.ts";
import type { EntryChange, ListIndex } from "./listIndexRules.ts";
import {
  currentPinScope,
  isShownInChatLists,
  matchesSidebarFilter,
  matchesSidebarQuery,
  pinInScope,
  pinnedFirst,
  SECTION_CHATS,
  spaceFoldersOf,
  type SidebarSelection,
} from "./sidebarFilterRules.ts";

/** Something derived from the list that can follow it one changed entry at a time. */
export interface Projection<T> {
  build(entries: readonly ConversationSummary[]): T;
  /**
   * Must give what `build` would for the changed list, and leave `held` as it is. followList
   * passes it on unbound, so it can't use `this`.
   */
  step(held: T, change: EntryChange): T;
}

export interface UnreadTotals {
  /** For the title, the badge and the tray. */
  readonly total: number;
  /**
   * A missing key means nothing was counted; a counter that steps brought down to nothing stays as
   * 0.
   */
  readonly byFilter: Readonly<Partial<Record<SidebarFilter, number>>>;
  readonly bySpace: Readonly<Partial<Record<string, number>>>;
  /** Personal folders and those of spaces. */
  readonly byFolder: Readonly<Partial<Record<string, number>>>;
}

/** Gives the projection of any state of the list, building it anew only when the changes since the last are unknown. */
export function followList<T>(projection: Projection<T>): (list: ListIndex) => T {
  let held: { revision: number; value: T } | null = null;
  return ({ conversations, revision, recentChanges }) => {
    if (held?.revision === revision) return held.value;
    // Held at revision 7 and asked for 10, it replays the last 3 changes. With nothing held,
    // Infinity exceeds any length. A list replaced by withEntries remembers no changes, so 1
    // exceeds 0 and the value is built.
    const missed = held ? revision - held.revision : Infinity;
    const value =
      held && missed > 0 && missed <= recentChanges.length
        ? recentChanges.slice(-missed).reduce(projection.step, held.value)
        : projection.build(conversations);
    held = { revision, value };
    return value;
  };
}

export function visibleConversations(
  selection: SidebarSelection,
  me: UserFacts,
): Projection<readonly ConversationSummary[]> {
  const variants = layoutTolerantQueryVariants(selection.query);
  const pinScope = currentPinScope(selection.scope);
  const order = pinnedFirst(pinScope);
  const isVisible = (entry: ConversationSummary) =>
    matchesSidebarFilter(entry, selection, me) && matchesSidebarQuery(entry, variants, me);
  // Turns a change of the entry into a change of the view: one that becomes visible is an
  // insertion, one that stops being so a removal.
  const ifVisible = (entry?: ConversationSummary) => (entry && isVisible(entry) ? entry : undefined);
  return {
    // Expects the entries in list order: the unpinned keep it, and only the pinned are sorted.
    build(entries) {
      const pinned: ConversationSummary[] = [];
      const others: ConversationSummary[] = [];
      for (const entry of entries) if (isVisible(entry)) (pinInScope(entry, pinScope) ? pinned : others).push(entry);
      return pinned.sort(order).concat(others);
    },
    step: (held, { before, after }) => exchangeSorted(held, ifVisible(before), ifVisible(after), order),
  };
}

export function unreadContribution(entry: ConversationSummary, userId: string): number {
  if (entry.muted || (entry.service_state && !isServiceChatForMe(entry, userId))) return 0;
  return entry.unread_count ?? 0;
}

const FILTERS = Object.keys(SECTION_CHATS) as SidebarFilter[];

const NOTHING_UNREAD: UnreadTotals = { total: 0, byFilter: {}, bySpace: {}, byFolder: {} };

/** Each counter is the sum over the chats that its button shows. */
export function unreadSums(me: UserFacts): Projection<UnreadTotals> {
  function add(totals: UnreadTotals, entry: ConversationSummary | undefined, sign: 1 | -1): UnreadTotals {
    // Both signs go through the same conditions, so taking off `before` undoes exactly what adding
    // it did, as long as `me` is the same.
    const amount = entry ? sign * unreadContribution(entry, me.userId) : 0;
    if (!entry || amount === 0) return totals;
    const byFilter = { ...totals.byFilter };
    for (const filter of FILTERS) {
      if (!matchesSidebarFilter(entry, { filter, scope: null }, me)) continue;
      byFilter[filter] = (byFilter[filter] ?? 0) + amount;
    }
    const id = entry.space_id;
    const inSpace = id && matchesSidebarFilter(entry, { filter: "all", scope: { kind: "space", id } }, me);
    const bySpace = inSpace ? { ...totals.bySpace, [id]: (totals.bySpace[id] ?? 0) + amount } : totals.bySpace;
    let { byFolder } = totals;
    for (const folderId of me.folderIdsByChat.get(entry.id) ?? []) {
      if (!matchesSidebarFilter(entry, { filter: "all", scope: { kind: "folder", id: folderId } }, me)) continue;
      byFolder = { ...byFolder, [folderId]: (byFolder[folderId] ?? 0) + amount };
    }
    for (const { id: folderId } of spaceFoldersOf(entry, me)) {
      if (!isShownInChatLists(entry, me.hideThreadsFromChatLists)) continue;
      byFolder = { ...byFolder, [folderId]: (byFolder[folderId] ?? 0) + amount };
    }
    // A link entry mirrors a chat that is counted already.
    const total = totals.total + (entry.space_link_kind === "target_user" ? 0 : amount);
    return { total, byFilter, bySpace, byFolder };
  }
  return {
    build: (entries) => entries.reduce((totals, entry) => add(totals, entry, 1), NOTHING_UNREAD),
    // An entry going from 4 unread to 6 takes off 4 and adds 6 wherever it counts. If the counters
    // end up equal, the held object is given back.
    step: (held, { before, after }) => keepIfSame(held, add(add(held, before, -1), after, 1)),
  };
}
