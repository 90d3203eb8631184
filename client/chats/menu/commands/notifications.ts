import { BellGlyph, BellOffGlyph } from "../../../look/icons/glyphs.ts";
import { hasChat, type ChatCommand } from "../ChatFacts.ts";

export const mute: ChatCommand = {
  icon: BellOffGlyph,
  label: () => "Отключить уведомления",
  isOffered: ({ chat }) => chat.type !== "saved" && hasChat(chat) && !chat.muted,
  run: (app, { conversationId }) => app.do.chatActions.setConversationMuted(conversationId, true),
};

export const unmute: ChatCommand = {
  icon: BellGlyph,
  label: () => "Включить уведомления",
  isOffered: ({ chat }) => chat.type !== "saved" && Boolean(chat.muted),
  run: (app, { conversationId }) => app.do.chatActions.setConversationMuted(conversationId, false),
};
