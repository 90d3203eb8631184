import type { ConversationSummary } from "../../records/conversation.ts";
import { defineSlice } from "../../runtime/slice.ts";

export const sharedGroups = defineSlice("sharedGroups", "account", () => ({
  /** Nothing for a user until the first load has ended; later loads leave the list standing meanwhile. */
  sharedGroupsByUser: {} as Readonly<Record<string, readonly ConversationSummary[] | undefined>>,
}));
