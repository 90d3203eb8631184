import type { MessageSearchHit } from "../../records/search.ts";
import { defineSlice } from "../../runtime/slice.ts";

export const messageSearch = defineSlice("messageSearch", "account", () => ({
  sidebarMessageResults: [] as readonly MessageSearchHit[],
  sidebarSearchLoading: false,
  searchFailed: false,
}));

/** The trimmed query from two characters on. A shorter one only filters the chat list, and gives "". */
export function searchedText(query: string): string {
  const text = query.trim();
  return text.length >= 2 ? text : "";
}
