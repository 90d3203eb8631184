import type { FoundUser } from "../../records/search.ts";

export function userDisplayName(user: FoundUser): string {
  const fullName = [user.first_name, user.last_name].filter(Boolean).join(" ");
  return user.display_name || fullName || user.phone_hint || user.user_id;
}

/** Those the user knows already come first, then those whom only the server found. */
export function mergeUserLists<Entry, Found extends { user_id: string }>(
  known: readonly Entry[],
  found: readonly Found[],
  idOf: (entry: Entry) => string,
  toEntry: (user: Found) => Entry,
  excludedIds: ReadonlySet<string> = new Set(),
): Entry[] {
  const merged = new Map(known.map((entry) => [idOf(entry), entry]));
  for (const user of found) {
    if (!merged.has(user.user_id)) merged.set(user.user_id, toEntry(user));
  }
  return [...merged].filter(([id]) => !excludedIds.has(id)).map(([, entry]) => entry);
}
