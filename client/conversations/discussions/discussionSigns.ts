import type { AppRuntime } from "../../runtime/runtime.ts";
import { openConversation } from "../history/openConversation.ts";
import { findConversation } from "../list/conversationList.ts";

/** Those that change something outside the discussion in which they happen. */
export const DISCUSSION_EVENTS = [
  "conversation.created",
  "conversation.updated",
  "conversation.cleared",
  "conversation.read_updated",
  "message.created",
  "message.updated",
  "messages.hidden",
  "unavailable",
].map((type) => `discussion.${type}`);

/** Empty unless the open chat is a discussion. */
export function openDiscussionId(app: AppRuntime): string {
  const id = app.slice(openConversation).get().activeConversationId;
  return findConversation(app, id)?.discussion ? id : "";
}
