import { defineSlice } from "../../runtime/slice.ts";

export interface ChatQuestion {
  readonly kind: "clear" | "delete";
  readonly conversationId: string;
}

/** The confirmation that is open, if any. */
export const chatQuestion = defineSlice("chatQuestion", "account", () => ({ question: null as ChatQuestion | null }));
