import type { ConversationDiscussion } from "./conversation.ts";
import type { JsonRecord } from "./json.ts";

/** One frame of the realtime socket. What the payload holds depends on the type; its handler checks it. */
export interface RealtimeEvent {
  type: string;
  event_id?: string;
  conversation_id?: string;
  payload?: JsonRecord;
  occurred_at?: string;
  /** Delivered again, after the `last_event_id` of a reconnect. */
  replayed?: boolean;
  group_details_changed?: boolean;
  /** Set on what happens in a thread or in the comments of a post. */
  discussion?: ConversationDiscussion;
}
