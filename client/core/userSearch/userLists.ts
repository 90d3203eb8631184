import type { FoundUser } from "../../records/search.ts";
import { personName } from "../../records/user.ts";

export function contactListName(user: FoundUser): string {
  return personName(user) || user.phone_hint || user.user_id;
}

/** Those the user knows already come first, then those whom only the server found. */
export function mergeUserLists<Entry, Found extends { user_id: string }>(
  known: readonly Entry[],
  found: readonly Found[],
  idOf: (entry: Entry) => string,
  toEntry: (user: Found) => Entry,
): Entry[] {
  const merged = new Map(known.map((entry) => [idOf(entry), entry]));
  for (const user of found) {
    if (!merged.has(user.user_id)) merged.set(user.user_id, toEntry(user));
  }
  return [...merged.values()];
}
