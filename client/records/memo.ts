export type MemoAccessScope = "only_space_users" | "all_members";

export type MemoEnrichTarget = "fact" | "decision" | "plan" | "useful";

export interface ConversationMemo {
  conversation_id: string;
  markdown: string;
  /** Every write names the revision that it starts from. */
  revision: number;
  access_scope?: MemoAccessScope;
  updated_at?: string;
}

/** Changes of a memo are queued on the server and carried out in the order of `sequence`. */
export interface MemoOperation {
  id: string;
  conversation_id: string;
  sequence: number;
  kind: string;
  status: "queued" | "processing" | "succeeded" | "failed";
  error_message?: string;
}
