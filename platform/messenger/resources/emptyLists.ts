import type { Messenger } from "../messenger.ts";

/** Lists that clients read, of things that cannot be made here. A resource that makes them takes over its line. */
const EMPTY_LISTS = {
  "GET /v1/conferences": { conferences: [], history: [], occurrence_history: [] },
  "GET /v1/search/public-service-spaces": { results: [] },
};

export function emptyLists(messenger: Messenger): void {
  for (const [pattern, answer] of Object.entries(EMPTY_LISTS)) messenger.route(pattern, () => answer);
}
