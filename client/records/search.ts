import type { ConversationDiscussion, ConversationType } from "./conversation.ts";

export interface FoundUser {
  user_id: string;
  display_name?: string;
  first_name?: string;
  last_name?: string;
  phone_hint?: string;
  avatar_url?: string;
  avatar_version?: number | string;
  /** From a search among the members of spaces. */
  space_title?: string;
}

export interface MessageSearchHit {
  message_id: string;
  conversation_id: string;
  conversation_type?: ConversationType;
  conversation_title?: string;
  discussion?: ConversationDiscussion;
  sender_id?: string;
  sender_label?: string;
  sender_avatar_url?: string;
  snippet: string;
  created_at: string;
}

/** A space that takes requests from people outside it. */
export interface FoundServiceSpace {
  space_id: string;
  title: string;
  description?: string;
  avatar_url?: string;
  avatar_version?: number | string;
  public_queue_count?: number;
  chat_enabled?: boolean;
  call_enabled?: boolean;
}
