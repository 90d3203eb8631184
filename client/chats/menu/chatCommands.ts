import type { ChatFolder } from "../../conversations/folders/personalFolders.ts";
import {
  handleAddToSpaceFolder,
  handleRemoveSpaceFolderItem,
  removeChatFromSpace,
  startAddToSpace,
} from "../../conversations/spaceFolders/spaceFolderHandlers.ts";
import type { SpaceChatFolder } from "../../conversations/spaceFolders/spaceFolders.ts";
import { CHANNELS_ENABLED } from "../../core/config/buildSettings.ts";
import {
  BellGlyph,
  BellOffGlyph,
  CheckGlyph,
  CubeGlyph,
  EnvelopeGlyph,
  EyeOffGlyph,
  FolderGlyph,
  PeopleGlyph,
  PersonCircleGlyph,
  PinGlyph,
  PlusGlyph,
  SettingsGlyph,
  TrashGlyph,
  UnreadBubbleGlyph,
  VideoCameraGlyph,
} from "../../look/icons/glyphs.ts";
import type { ConversationSummary, PinState } from "../../records/conversation.ts";
import { findPersonalPin, findSpaceWidePin } from "../marks/pins.ts";
import {
  type ChatCommand,
  type ChatFacts,
  type ChatMenuGroups,
  type ChatSubmenu,
  hasChat,
  hasConference,
  isGroupLike,
} from "./ChatFacts.ts";
import type { PinKind } from "./chatActions.ts";

const openOrganiser: ChatCommand = {
  icon: EnvelopeGlyph,
  label: () => "Открыть организатор мероприятия",
  isOffered: ({ place, organiserPage }) => place === "header" && organiserPage !== null,
  run(app, { organiserPage }) {
    if (organiserPage) app.do.navigation.openDetailsPanel(organiserPage);
  },
};

const conferenceSettings: ChatCommand = {
  icon: VideoCameraGlyph,
  label: () => "Настройки конференции",
  isOffered: ({ chat, place }) => place === "header" && hasConference(chat) && !chat.space_link_id,
  run: (app, { conversationId }) => app.do.conferenceManagement.openChatConferenceSettings(conversationId),
};

const commentSettings: ChatCommand = {
  icon: SettingsGlyph,
  label: () => "Публикации и комментарии",
  isOffered: ({ chat }) =>
    CHANNELS_ENABLED && chat.type === "channel" && Boolean(chat.channel && chat.capabilities?.can_manage),
  run: (app, { conversationId }) => app.do.navigation.openDetailsPanel({ type: "comment-settings", conversationId }),
};

const mute: ChatCommand = {
  icon: BellOffGlyph,
  label: () => "Отключить уведомления",
  isOffered: ({ chat }) => chat.type !== "saved" && hasChat(chat) && !chat.muted,
  run: (app, { conversationId }) => app.do.chatActions.setConversationMuted(conversationId, true),
};

const unmute: ChatCommand = {
  icon: BellGlyph,
  label: () => "Включить уведомления",
  isOffered: ({ chat }) => chat.type !== "saved" && Boolean(chat.muted),
  run: (app, { conversationId }) => app.do.chatActions.setConversationMuted(conversationId, false),
};

const markUnread: ChatCommand = {
  icon: UnreadBubbleGlyph,
  label: () => "Пометить непрочитанным",
  isOffered: ({ chat }) => hasChat(chat),
  run: (app, { conversationId }) => app.do.reading.markChatUnread(conversationId),
};

const PIN_LABELS: Record<PinKind, { pin: string; unpin: string }> = {
  personal: { pin: "Закрепить для меня", unpin: "Открепить для меня" },
  space_wide: { pin: "Закрепить для всех", unpin: "Открепить для всех" },
};

const pinSubmenu: ChatSubmenu = {
  icon: PinGlyph,
  title: "Закрепить",
  isOffered: () => true,
  groups: ({ chat, pinScope }) => [
    [
      togglePin("personal", findPersonalPin(chat.pin_state, pinScope)),
      togglePin("space_wide", findSpaceWidePin(chat, pinScope)),
    ],
  ],
};

function togglePin(kind: PinKind, pin: PinState | undefined): ChatCommand {
  const isPersonal = kind === "personal";
  return {
    icon: isPersonal ? PersonCircleGlyph : PeopleGlyph,
    label: () => (pin ? PIN_LABELS[kind].unpin : PIN_LABELS[kind].pin),
    isOffered: ({ chat }) => isPersonal || Boolean(chat.space_id),
    run: (app, { chat, pinScope }) =>
      pin?.id
        ? app.do.chatActions.unpinConversation(pin.id)
        : app.do.chatActions.pinConversation(chat.id, kind, pinScope),
  };
}

const addToNewFolder: ChatCommand = {
  icon: PlusGlyph,
  label: () => "Новая папка…",
  isOffered: ({ chat }) => hasChat(chat),
  run: (app, { conversationId }) =>
    app.do.navigation.showDialog({ type: "new-folder", seedConversationId: conversationId }),
};

const folderSubmenu: ChatSubmenu = {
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

/** For the folder that the sidebar shows. */
const removeFromFolder: ChatCommand = {
  icon: FolderGlyph,
  label: () => "Убрать из папки",
  isOffered: ({ chat, folders, pinScope }) =>
    folders.some(({ id, chatIds }) => id === pinScope.scope_id && chatIds.includes(chat.id)),
  run: (app, { chat, pinScope }) => app.do.folders.removeChatFromFolder(pinScope.scope_id, chat.id),
};

/** For the folder that the sidebar shows. */
const removeFromSpaceFolder: ChatCommand = {
  icon: FolderGlyph,
  label: () => "Убрать из папки пространства",
  isOffered: (facts) => Boolean(shownFolder(facts)),
  run(app, facts) {
    const folder = shownFolder(facts);
    return folder && handleRemoveSpaceFolderItem(app, facts.chat, folder);
  },
};

const addToSpace: ChatCommand = {
  icon: CubeGlyph,
  label: () => "Добавить в пространство…",
  isOffered: ({ chat }) => !isGroupLike(chat) && chat.type !== "saved" && hasChat(chat),
  run: (app, { chat }) => startAddToSpace(app, chat.id),
};

const removeFromSpace: ChatCommand = {
  icon: CubeGlyph,
  label: () => "Убрать из пространства",
  isOffered: ({ chat }) =>
    Boolean(chat.space_link_id) && !(chat.space_link_kind === "target_user" && chat.hidden_from_space),
  run: (app, { chat }) => removeChatFromSpace(app, chat),
};

function shownFolder({ chat, spaceFolders, pinScope }: ChatFacts) {
  return spaceFolders.find(({ id, chatIds }) => id === pinScope.scope_id && chatIds.includes(chat.id));
}

const clearChat: ChatCommand = {
  icon: TrashGlyph,
  label: () => "Очистить чат",
  isOffered: ({ chat }) => hasChat(chat) && !isGroupLike(chat),
  run: (app, { conversationId }) => app.do.navigation.showDialog({ type: "clear-chat", conversationId }),
};

const deleteForMe: ChatCommand = {
  icon: TrashGlyph,
  danger: true,
  hint: "Чат будет удалён из вашего списка. У собеседника он останется.",
  label: () => "Удалить чат у меня…",
  isOffered: () => true,
  run: (app, { conversationId }) => app.do.navigation.showDialog({ type: "delete-chat", conversationId }),
};

const deleteSubmenu: ChatSubmenu = {
  icon: TrashGlyph,
  title: "Удалить…",
  danger: true,
  isOffered: ({ chat }) => hasChat(chat) && !isGroupLike(chat) && chat.type !== "saved",
  groups: () => [[deleteForMe]],
};

const renameThread: ChatCommand = {
  icon: SettingsGlyph,
  label: () => "Изменить название ветки",
  isOffered: ({ chat, place }) =>
    place === "header" && Boolean(chat.discussion?.is_thread && chat.capabilities?.can_rename),
  run: (app, { conversationId }) => app.do.navigation.showDialog({ type: "rename-thread", conversationId }),
};

/** The menu of a row and of the chat's header, top to bottom. A line stands between two groups. */
export const CHAT_COMMANDS: ChatMenuGroups = [
  [openOrganiser, conferenceSettings, commentSettings, mute, unmute, markUnread],
  [pinSubmenu, folderSubmenu, removeFromFolder, removeFromSpaceFolder, addToSpace, removeFromSpace],
  [clearChat, deleteSubmenu],
];

/** The same for a branch or the comments of a post. */
export const DISCUSSION_COMMANDS: ChatMenuGroups = [[markUnread, renameThread]];
