import type { ChatFolder } from "../../../conversations/folders/personalFolders.ts";
import { handleAddToSpaceFolder } from "../../../conversations/spaceFolders/spaceFolderHandlers.ts";
import type { SpaceChatFolder } from "../../../conversations/spaceFolders/spaceFolders.ts";
import { CheckGlyph, EyeOffGlyph, FolderGlyph, PlusGlyph } from "../../../look/icons/glyphs.ts";
import type { ConversationSummary } from "../../../records/conversation.ts";
import { hasChat, type ChatCommand, type ChatSubmenu } from "../ChatFacts.ts";

const addToNewFolder: ChatCommand = {
  icon: PlusGlyph,
  label: () => "Новая папка…",
  isOffered: ({ chat }) => hasChat(chat),
  run: (app, { conversationId }) =>
    app.do.navigation.showDialog({ type: "new-folder", seedConversationId: conversationId }),
};

export const folderSubmenu: ChatSubmenu = {
  icon: FolderGlyph,
  title: "В папку",
  emptyText: "Папок пока нет",
  isOffered: () => true,
  groups: ({ chat, folders, spaceFolders, conversationId }) => [
    [
      ...(hasChat(chat) ? folders : []).map((folder) => addTo(folder, conversationId)),
      ...spaceFolders.flatMap((folder) => addToShared(folder, chat)),
    ],
    [addToNewFolder],
  ],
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

function addToShared(folder: SpaceChatFolder, chat: ConversationSummary): ChatCommand[] {
  const title = chat.space_title ? `${chat.space_title} / ${folder.title}` : folder.title;
  const plain = addTo({ ...folder, title }, chat.id);
  return [
    { ...plain, run: (app) => handleAddToSpaceFolder(app, chat, folder) },
    {
      ...plain,
      icon: EyeOffGlyph,
      name: `В папку «${title}» и скрыть в пространстве`,
      hint: "Добавить и скрыть в пространстве",
      note: "и скрыть в пространстве",
      run: (app) => handleAddToSpaceFolder(app, chat, folder, { hideFromSpace: true }),
    },
  ];
}
