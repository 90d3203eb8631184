import { AlertGlyph, TrashGlyph } from "../../../look/icons/glyphs.ts";
import { isConfirmedMessage, isOwnMessage } from "../../../records/message.ts";
import { canDeleteForEveryone, type MessageCommand } from "../messageFacts.ts";

export const report: MessageCommand = {
  icon: AlertGlyph,
  label: ({ message }) => (message?.sender_is_virtual ? "Пожаловаться на ответ AI" : "Пожаловаться"),
  isOffered: ({ message, currentUserId }) =>
    Boolean(message && isConfirmedMessage(message) && !isOwnMessage(message, currentUserId)),
  run: (app, { messageId: targetId, message }) =>
    app.do.safety.openReportDialog({
      targetType: "message",
      targetId,
      targetIsAI: Boolean(message?.sender_is_virtual),
    }),
};

export const deleteForMe: MessageCommand = {
  icon: TrashGlyph,
  danger: true,
  label: () => "Удалить у меня",
  isOffered: () => true,
  run: (app, { threadConversationId, messageId }) =>
    app.do.messageActions.deleteMessageForMe(threadConversationId, [messageId]),
};

export const deleteForAll: MessageCommand = {
  icon: TrashGlyph,
  danger: true,
  label: () => "Удалить у всех",
  isOffered: (facts) => canDeleteForEveryone(facts.message, facts),
  run: (app, { threadConversationId, messageId }) =>
    app.do.messageActions.deleteOpenChatMessageForAll(threadConversationId, messageId),
};
