import { TrashGlyph } from "../../../look/icons/glyphs.ts";
import { hasChat, isGroupLike, type ChatCommand, type ChatSubmenu } from "../ChatFacts.ts";

const deleteForMe: ChatCommand = {
  icon: TrashGlyph,
  danger: true,
  hint: "Чат будет удалён из вашего списка. У собеседника он останется.",
  label: () => "Удалить чат у меня…",
  isOffered: () => true,
  run: (app, { conversationId }) => app.do.navigation.showDialog({ type: "delete-chat", conversationId }),
};

export const deleteSubmenu: ChatSubmenu = {
  icon: TrashGlyph,
  title: "Удалить…",
  danger: true,
  isOffered: ({ chat }) => hasChat(chat) && !isGroupLike(chat) && chat.type !== "saved",
  groups: () => [[deleteForMe]],
};
