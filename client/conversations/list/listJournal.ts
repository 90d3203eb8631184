import { mergeReadState } from "../../core/reading/readPosition.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { defineResource } from "../../runtime/runtime.ts";
import { createChangeLog } from "../changeLog.ts";
import { mergeConversationSummary } from "./summaryMerge.ts";

type Entry = ConversationSummary;

export type EntryUpdate = (entry: Entry) => Entry;

export interface ListChange {
  readonly id: string;
  /** Makes the change again on a copy that may or may not know of it. None when the entry was replaced or removed. */
  readonly replay?: EntryUpdate;
}

/** What happens to the list while an answer is on its way, and the answer would undo. */
export const listJournal = defineResource("listJournal", "account", () => createChangeLog<ListChange>());

/** The server's copy of a chat with the changes since it was asked for; none when the chat has gone meanwhile. */
export function withChangesSince(
  answered: Entry,
  held: Entry | undefined,
  changes: readonly ListChange[] = [],
): Entry | undefined {
  let entry = answered;
  for (const { replay } of changes) {
    // The held entry is the server's own word too, and has followed every event since.
    if (!replay) return held && mergeConversationSummary(answered, held);
    entry = replay(entry);
  }
  return mergeReadState(held, entry);
}

/** The list after a load: the answer rules, except for what has happened since it was asked for. */
export function mergeFetchedList(
  fetched: readonly Entry[],
  held: ReadonlyMap<string, Entry>,
  changes: readonly ListChange[],
): Entry[] {
  const unanswered = Map.groupBy(changes, ({ id }) => id);
  const merged: Entry[] = [];
  for (const answered of fetched) {
    const entry = withChangesSince(answered, held.get(answered.id), unanswered.get(answered.id));
    unanswered.delete(answered.id);
    if (entry) merged.push(entry);
  }
  return merged.concat([...unanswered.keys()].flatMap((id) => held.get(id) ?? []));
}
