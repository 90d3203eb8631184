import { TrashGlyph } from "../../../look/icons/glyphs.ts";
import { hasChat, isGroupLike, type ChatCommand } from "../ChatFacts.ts";
import { chatQuestion } from "../chatQuestion.ts";

export const clearChat: ChatCommand = {
  icon: TrashGlyph,
  label: () => "Очистить чат",
  isOffered: ({ chat }) => hasChat(chat) && !isGroupLike(chat),
  run: (app, { conversationId }) => app.slice(chatQuestion).set({ question: { kind: "clear", conversationId } }),
};
