import { FolderGlyph } from "../../../look/icons/glyphs.ts";
import type { ChatCommand } from "../ChatFacts.ts";

/** For the folder that the sidebar shows. */
export const removeFromFolder: ChatCommand = {
  icon: FolderGlyph,
  label: () => "Убрать из папки",
  isOffered: ({ chat, folders, pinScope }) =>
    folders.some(({ id, chatIds }) => id === pinScope.scope_id && chatIds.includes(chat.id)),
  run: (app, { chat, pinScope }) => app.do.folders.removeChatFromFolder(pinScope.scope_id, chat.id),
};
