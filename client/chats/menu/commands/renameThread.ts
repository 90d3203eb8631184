import { SettingsGlyph } from "../../../look/icons/glyphs.ts";
import type { ChatCommand } from "../ChatFacts.ts";

export const renameThread: ChatCommand = {
  icon: SettingsGlyph,
  label: () => "Изменить название ветки",
  isOffered: ({ chat, place }) =>
    place === "header" && Boolean(chat.discussion?.is_thread && chat.capabilities?.can_rename),
  run: (app, { conversationId }) => app.do.navigation.showDialog({ type: "rename-thread", conversationId }),
};
