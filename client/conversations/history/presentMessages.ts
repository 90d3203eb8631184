import { importedPreviewGuard } from "../../core/importedPreviews/ImportedMediaPreviewGuard.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { isMessage, isOwnMessage, isVisibleMessage, type Message, type MessagePreview } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { isExternalServiceChat } from "../display/serviceChats.ts";
import { userFactsOf, type UserFacts } from "../display/userFacts.ts";
import { findConversation } from "../list/conversationList.ts";
import { hiddenMessageIdsOf, setHiddenMessageIds } from "../localChatState.ts";
import { ownMessageWithStatus } from "../messages/messageMerge.ts";
import { sortUniqueMessages } from "../messages/messageOrder.ts";

/** One message of the server as the thread shows it. */
export function presentMessage(app: AppRuntime, message: Message): Message {
  const me = userFactsOf(app);
  const chat = findConversation(app, message.conversation_id);
  const corrected = importedPreviewGuard.apply(message);
  return applyServiceSenderLabels(chat, ownMessageWithStatus(corrected, me.userId), me);
}

/** The messages of a page as the thread shows them: in order, without deleted ones. */
export function presentThreadMessages(app: AppRuntime, page: readonly Message[]): Message[] {
  const shown = page.filter((message) => isMessage(message) && isVisibleMessage(message));
  return sortUniqueMessages(shown.map((message) => presentMessage(app, message)));
}

/** The server leaves out what it has hidden for the user, so whatever it returns is not hidden after all. */
export function unhideReturnedMessages(app: AppRuntime, conversationId: string, page: readonly Message[]) {
  const hiddenIds = hiddenMessageIdsOf(app, conversationId);
  const stillHidden = hiddenIds.filter((id) => !page.some((message) => message.id === id));
  if (stillHidden.length < hiddenIds.length) setHiddenMessageIds(app, conversationId, stillHidden);
}

/** A customer sees the name and the picture of the service, never those of its operators and assistants. */
export function applyServiceSenderLabels(
  chat: ConversationSummary | undefined,
  message: Message,
  me: UserFacts,
): Message {
  if (!chat?.title || !isExternalServiceChat(chat, me)) return message;
  const sender_label = chat.title;
  const relabel = (preview: MessagePreview | undefined) =>
    preview && preview.sender_id !== me.userId ? { ...preview, sender_label } : preview;
  const face = { display_name: sender_label, avatar_url: chat.space_avatar_url };
  const reactions = message.reactions?.map((reaction) => ({
    ...reaction,
    users: reaction.users?.map((person) => (person.user_id === me.userId ? person : { ...person, ...face })),
  }));
  return {
    ...message,
    ...(reactions && { reactions }),
    ...(!isOwnMessage(message, me.userId) && {
      sender_label,
      sender_avatar_url: chat.space_avatar_url,
      sender_is_virtual: false,
      sender_virtual_badge: undefined,
    }),
    reply_preview: relabel(message.reply_preview),
    forward_preview: relabel(message.forward_preview),
  };
}
