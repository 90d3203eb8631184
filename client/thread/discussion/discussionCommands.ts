import { commentsEnabled } from "../../chats/comments/commentRules.ts";
import { CHANNELS_ENABLED } from "../../core/config/buildSettings.ts";
import { ThreadGlyph } from "../../look/icons/glyphs.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { isConfirmedMessage, isVisibleMessage, type Message } from "../../records/message.ts";
import type { MessageCommand } from "../menu/messageFacts.ts";
import type { SelectionCommand } from "../selection/selectionFacts.ts";

export const startDiscussion: MessageCommand = {
  icon: ThreadGlyph,
  label: () => "Создать ветку обсуждения",
  isOffered: ({ activeConversation, message }) => canStartDiscussion(activeConversation, message),
  run: (app, { threadConversationId: conversationId, messageId }) =>
    app.do.navigation.showDialog({ type: "new-thread", conversationId, messageId }),
};

export const moveToDiscussion: SelectionCommand = {
  icon: ThreadGlyph,
  label: () => "Перенести в обсуждение",
  isOffered: ({ activeConversation: chat }) =>
    CHANNELS_ENABLED && Boolean(chat?.channel?.converted_from_group && chat.capabilities?.can_manage),
  run: (app, { threadConversationId: conversationId, messages }) =>
    app.do.navigation.showDialog({
      type: "move-to-discussion",
      conversationId,
      messageIds: messages.map(({ id }) => id),
    }),
};

function canStartDiscussion(chat: ConversationSummary | undefined, message: Message | undefined): boolean {
  if (chat?.type !== "group" || !chat.space_id || chat.discussion || !commentsEnabled(chat) || !message) return false;
  return isConfirmedMessage(message) && isVisibleMessage(message) && !message.discussion?.comment_count;
}
