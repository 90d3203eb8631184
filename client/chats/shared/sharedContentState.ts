import type { SharedContentCounts } from "../../records/conversationDetails.ts";
import type { SharedItems, SharedTab } from "./collectSharedContent.ts";

export interface SharedContentState {
  readonly items: SharedItems;
  /** As the server has counted. Null until it has answered. */
  readonly counts: SharedContentCounts | null;
  /** The tab that the user looks at, and how many items it should hold. */
  readonly wanted: { readonly tab: SharedTab; readonly limit: number } | null;
  /** The history has been read to its start. */
  readonly exhausted: boolean;
  readonly readingHistory: boolean;
  readonly historyError: string;
  readonly countsError: string;
}

export function serverCount(counts: SharedContentCounts, tab: SharedTab): number {
  return (tab === "links" ? (counts.unique_links ?? counts.links) : counts[tab]) ?? Infinity;
}

export function hasMoreOf({ items, counts, exhausted }: SharedContentState, tab: SharedTab): boolean {
  return !exhausted && (!counts || items[tab].length < serverCount(counts, tab));
}

/** What stands on a tab. The server counts voice notes among files, and perhaps drawings among media and links twice. */
export function tabCount(
  { items, counts, exhausted }: SharedContentState,
  tab: SharedTab,
): number | string | undefined {
  const found = items[tab].length;
  if (tab !== "links") return exhausted ? found : counts?.[tab];
  if (counts?.unique_links !== undefined) return counts.unique_links;
  if (exhausted) return found;
  if (counts?.links === 0) return 0;
  if (found > 0) return `${found}+`;
  return counts ? "…" : undefined;
}
