import { UnreadBubbleGlyph } from "../../../look/icons/glyphs.ts";
import type { ChatCommand } from "../ChatFacts.ts";

export const markUnread: ChatCommand = {
  icon: UnreadBubbleGlyph,
  label: () => "Пометить непрочитанным",
  isOffered: () => true,
  run: (app, { conversationId }) => app.do.reading.markChatUnread(conversationId),
};
