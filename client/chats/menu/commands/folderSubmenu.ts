import { folderDialog, type ChatFolder } from "../../../conversations/folders/personalFolders.ts";
import { CheckGlyph, FolderGlyph, PlusGlyph } from "../../../look/icons/glyphs.ts";
import type { ChatCommand, ChatSubmenu } from "../ChatFacts.ts";

const addToNewFolder: ChatCommand = {
  icon: PlusGlyph,
  label: () => "Новая папка…",
  isOffered: () => true,
  run: (app, { conversationId }) =>
    app.slice(folderDialog).set({ question: { kind: "create", seedConversationId: conversationId } }),
};

export const folderSubmenu: ChatSubmenu = {
  icon: FolderGlyph,
  title: "В папку",
  emptyText: "Папок пока нет",
  isOffered: () => true,
  groups: ({ folders, conversationId }) => [folders.map((folder) => addTo(folder, conversationId)), [addToNewFolder]],
};

function addTo({ id, title, chatIds }: ChatFolder, conversationId: string): ChatCommand {
  const isThere = chatIds.includes(conversationId);
  return {
    icon: isThere ? CheckGlyph : FolderGlyph,
    name: `В папку «${title}»`,
    hint: isThere ? "Чат уже в этой папке" : undefined,
    label: () => title,
    isOffered: () => true,
    run: (app) => app.do.folders.addChatToFolder(conversationId, id),
  };
}
