import type { ConversationSummary } from "../../records/conversation.ts";
import { isUnsentMessage, type Message } from "../../records/message.ts";

/** The server's word counts; without it, one may edit what one has written and sent. */
export function canEditMessage(message: Message, conversation: ConversationSummary | null | undefined, userId: string) {
  if (message.deleted_for_all) return false;
  if (message.capabilities) return Boolean(message.capabilities.can_edit);
  const hasEditableContent =
    message.body.trim() !== "" || (message.attachments ?? []).some(({ mime_type }) => !mime_type.startsWith("audio/"));
  return (
    ["dm", "group", "saved"].includes(conversation?.type ?? "") &&
    message.sender_id === userId &&
    message.content_kind === "message" &&
    !isUnsentMessage(message) &&
    hasEditableContent
  );
}
