import { defineSlice } from "../../runtime/slice.ts";

/** Messages on their way into a chat's memo. */
export interface MemoSource {
  readonly conversationId: string;
  readonly messageIds: readonly string[];
  readonly selectedText?: string;
  /** Through the AI, or word for word. */
  readonly mode: "ai" | "direct";
}

/** What waits for the name of a new section. */
export const newMemoSection = defineSlice("newMemoSection", "account", () => ({ source: null as MemoSource | null }));
