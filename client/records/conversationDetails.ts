import type { ConversationSummary, GroupMember } from "./conversation.ts";

export interface GroupDetails {
  conversation: ConversationSummary;
  members?: GroupMember[];
  member_count?: number;
}

/** The answer to leaving, deleting or handing over a conversation. */
export interface ConversationActionResult {
  conversation_id: string;
  action: string;
  completed_at?: string;
  /** It is gone for everybody. */
  global_delete?: boolean;
  conversation_status?: string;
}

export interface SharedContentCounts {
  media: number;
  files: number;
  links: number;
  unique_links?: number;
}
