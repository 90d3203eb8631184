import { TrashGlyph } from "../../../look/icons/glyphs.ts";
import { hasChat, isGroupLike, type ChatCommand } from "../ChatFacts.ts";

export const clearChat: ChatCommand = {
  icon: TrashGlyph,
  label: () => "Очистить чат",
  isOffered: ({ chat }) => hasChat(chat) && !isGroupLike(chat),
  run: (app, { conversationId }) => app.do.navigation.showDialog({ type: "clear-chat", conversationId }),
};
