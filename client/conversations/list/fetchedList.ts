import { hasNewerReadState, isEarlierReadPosition, mergeReadState } from "../../core/reading/readPosition.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { mergeConversationSummary } from "./summaryMerge.ts";

type Entry = ConversationSummary;

/**
 * The list after a load. The answer rules, except for what happened while it was on its way (`changedIds`): chats that
 * came or went, messages that arrived, and reading, which never goes back.
 */
export function mergeFetchedList(
  fetched: readonly Entry[],
  held: ReadonlyMap<string, Entry>,
  changedIds: ReadonlySet<string>,
): Entry[] {
  const unanswered = new Set(changedIds);
  const merged: Entry[] = [];
  for (const entry of fetched) {
    const known = held.get(entry.id);
    if (!unanswered.delete(entry.id)) merged.push(mergeReadState(known, entry));
    else if (known) merged.push(mergeChangedEntry(known, entry));
  }
  return merged.concat([...unanswered].flatMap((id) => held.get(id) ?? []));
}

function mergeChangedEntry(held: Entry, fetched: Entry): Entry {
  const missesMessage = fetched.last_message_at
    ? isEarlierReadPosition(fetched.last_message_at, held.last_message_at)
    : Boolean(held.last_message_at);
  if (!missesMessage) return mergeReadState(held, fetched);
  const merged = mergeConversationSummary(held, fetched, {
    preserveExistingMessageActivity: true,
    preserveExistingUnreadState: !hasNewerReadState(fetched, held),
  });
  return { ...merged, last_activity_at: held.last_activity_at };
}
