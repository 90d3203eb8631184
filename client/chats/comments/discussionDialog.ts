import { defineSlice } from "../../runtime/slice.ts";

/** What is asked about the open chat. */
export type DiscussionQuestion = { readonly conversationId: string } & (
  | { readonly kind: "create"; readonly messageId: string }
  | { readonly kind: "rename" }
  | { readonly kind: "move"; readonly messageIds: readonly string[] }
);

export const discussionDialog = defineSlice("discussionDialog", "account", () => ({
  question: null as DiscussionQuestion | null,
}));
