import {
  handleRemoveSpaceFolderItem,
  removeChatFromSpace,
  startAddToSpace,
} from "../../../conversations/spaceFolders/spaceFolderHandlers.ts";
import { CubeGlyph, FolderGlyph } from "../../../look/icons/glyphs.ts";
import { hasChat, isGroupLike, type ChatCommand, type ChatFacts } from "../ChatFacts.ts";

/** For the folder that the sidebar shows. */
export const removeFromSpaceFolder: ChatCommand = {
  icon: FolderGlyph,
  label: () => "Убрать из папки пространства",
  isOffered: (facts) => Boolean(shownFolder(facts)),
  run(app, facts) {
    const folder = shownFolder(facts);
    return folder && handleRemoveSpaceFolderItem(app, facts.chat, folder);
  },
};

export const addToSpace: ChatCommand = {
  icon: CubeGlyph,
  label: () => "Добавить в пространство…",
  isOffered: ({ chat }) => !isGroupLike(chat) && chat.type !== "saved" && hasChat(chat),
  run: (app, { chat }) => startAddToSpace(app, chat.id),
};

export const removeFromSpace: ChatCommand = {
  icon: CubeGlyph,
  label: () => "Убрать из пространства",
  isOffered: ({ chat }) =>
    Boolean(chat.space_link_id) && !(chat.space_link_kind === "target_user" && chat.hidden_from_space),
  run: (app, { chat }) => removeChatFromSpace(app, chat),
};

function shownFolder({ chat, spaceFolders, pinScope }: ChatFacts) {
  return spaceFolders.find(({ id, chatIds }) => id === pinScope.scope_id && chatIds.includes(chat.id));
}
