import { UnreadBubbleGlyph } from "../../../look/icons/glyphs.ts";
import { hasChat, type ChatCommand } from "../ChatFacts.ts";

export const markUnread: ChatCommand = {
  icon: UnreadBubbleGlyph,
  label: () => "Пометить непрочитанным",
  isOffered: ({ chat }) => hasChat(chat),
  run: (app, { conversationId }) => app.do.reading.markChatUnread(conversationId),
};
