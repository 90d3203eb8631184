import {
  apiAddSpaceFolderItem,
  apiLinkAgentToSpaceFolder,
  apiRemoveSpaceFolderItem,
  apiRemoveSpaceFolderLinkItem,
  apiUnlinkAgentFromSpaceFolder,
  apiUpdateSpaceFolderUserSettings,
} from "../../core/endpoints/spaceFolders.ts";
import { apiCreateChatLink, apiDeleteChatLink } from "../../core/endpoints/spaces.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { askToConfirm } from "../../look/overlays/questions.tsx";
import type { ConversationSummary } from "../../records/conversation.ts";
import { seesFolder, type SpaceFolder } from "../../records/folder.ts";
import type { Space } from "../../records/space.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin, currentUserId, isConnected, loginSignal } from "../../session/login.ts";
import { openConversation } from "../history/openConversation.ts";
import { changeOnServer } from "../list/changeOnServer.ts";
import { spaceList } from "../list/conversationList.ts";
import {
  deletedFolderIds,
  loadOf,
  loadSpaceFolderList,
  mergeFolderConversations,
  toSpaceChatFolder,
} from "./spaceFolderLoading.ts";
import { scopeTarget, storeSpaceFolders, type SpaceChatFolder } from "./spaceFolders.ts";

// Only menus and dialogs call these, and load them with their own code.

export function handleSpaceFolderSaved(app: AppRuntime, entry: SpaceFolder, created: boolean): void {
  const { id, space_id, title } = entry.folder;
  const isVisible = storeAnswer(app, entry);
  if (created) {
    const sidebarScope = isVisible
      ? ({ kind: "spaceFolder", id } as const)
      : ({ kind: "space", id: space_id } as const);
    app.do.navigation.showInList({ sidebarScope });
  }
  app.do.status.setStatusText(created ? `Папка «${title}» создана.` : `Настройки папки «${title}» сохранены.`);
}

export function handleSpaceFolderDeleted(app: AppRuntime, spaceId: string, folderId: string): void {
  loadOf(app, spaceId).revision++;
  app.resource(deletedFolderIds).add(folderId);
  storeSpaceFolders(app, (held) => held.filter(({ id }) => id !== folderId));
  app.do.status.setStatusText("Папка удалена.");
}

export function handleAddToSpaceFolder(
  app: AppRuntime,
  chat: ConversationSummary,
  { spaceId, id }: SpaceChatFolder,
  { hideFromSpace = false } = {},
): Promise<void> {
  const item = chat.space_link_id
    ? { spaceLinkId: chat.space_link_id }
    : { conversationId: chat.open_conversation_id || chat.id };
  return changeOnServer(app, {
    request: (token) => apiAddSpaceFolderItem(token, spaceId, id, item, { hideFromSpace }),
    apply(answer) {
      storeAnswer(app, answer);
      if (hideFromSpace) {
        app.do.conversations.updateConversationAndLinks(chat.id, (entry) => ({ ...entry, hidden_from_space: true }));
      }
      app.do.status.setStatusText("Чат добавлен в папку пространства.");
      if (!isConnected(app)) void loadSpaceFolderList(app, spaceId, true).then(() => reloadChats(app));
    },
    failure: "Не удалось добавить чат в папку пространства",
  });
}

export async function handleRemoveSpaceFolderItem(
  app: AppRuntime,
  chat: ConversationSummary,
  { spaceId, id }: SpaceChatFolder,
): Promise<void> {
  const agentId = chat.space_link_kind === "target_user" && chat.peer_is_virtual && chat.open_target_user_id;
  if (agentId && !(await askToUnlinkAgent(app))) return;
  await changeOnServer(app, {
    request(token) {
      if (agentId) return apiUnlinkAgentFromSpaceFolder(token, spaceId, id, agentId);
      if (chat.space_link_id) return apiRemoveSpaceFolderLinkItem(token, spaceId, id, chat.space_link_id);
      return apiRemoveSpaceFolderItem(token, spaceId, id, chat.id);
    },
    apply(answer) {
      const { activeListEntryId, activeConversationId } = app.slice(openConversation).get();
      const isOpen = (activeListEntryId || activeConversationId) === chat.id;
      if (isOpen && scopeTarget(app)?.folder?.id === id) app.do.opening.closeConversation();
      storeAnswer(app, answer);
      app.do.status.setStatusText(
        agentId ? "AI-агент удалён из папки пространства." : "Чат удален из папки пространства.",
      );
      void reloadChats(app);
    },
    failure: "Не удалось удалить чат из папки пространства",
  });
}

export function handleSetFolderHiddenFromAllChats(
  app: AppRuntime,
  { spaceId, id }: SpaceChatFolder,
  hidden: boolean,
): Promise<void> {
  return changeOnServer(app, {
    request: (token) => apiUpdateSpaceFolderUserSettings(token, spaceId, id, { hidden_from_all_chats: hidden }),
    apply(answer) {
      storeAnswer(app, answer);
      app.do.status.setStatusText(
        hidden ? "Чаты папки скрыты во всех чатах." : "Чаты папки снова показываются во всех чатах.",
      );
      void reloadChats(app);
    },
    failure: "Не удалось сохранить настройку папки",
  });
}

/** Rejects with the failure, which the picker shows. */
export async function addAgentToSpaceFolder(app: AppRuntime, { spaceId, id }: SpaceChatFolder, agentId: string) {
  const login = currentLogin(app);
  if (!login) return;
  const page = app.slice(navigation).get().detailsPanel;
  const answer = await apiLinkAgentToSpaceFolder(login.accessToken, spaceId, id, agentId);
  if (!login.isCurrent()) return;
  storeAnswer(app, answer);
  app.do.status.setStatusText("AI-агент добавлен в папку пространства.");
  if (app.slice(navigation).get().detailsPanel === page) app.do.navigation.closeDetailsPanel();
}

export function startAddToSpace(app: AppRuntime, entryId: string): void {
  if (app.slice(spaceList).get().spaces.length === 0) {
    return app.do.status.setNotice("Сначала создайте или откройте пространство.");
  }
  app.do.navigation.showDialog({ type: "add-to-space", entryId });
}

/** Rejects with the failure, which the picker shows. */
export async function addChatToSpace(app: AppRuntime, chat: ConversationSummary, space: Space): Promise<void> {
  const login = currentLogin(app);
  if (!login) return;
  const messageNavigationIntent = app.do.navigation.beginNavigationIntent();
  const upsertAnswer = app.do.conversations.expectConversation();
  const target = { conversation_id: chat.open_conversation_id || chat.id };
  const { conversation } = await apiCreateChatLink(login.accessToken, space.id, target);
  if (!login.isCurrent()) return;
  upsertAnswer(conversation);
  void app.do.opening.openListConversation(conversation.id, { messageNavigationIntent });
  void reloadChats(app);
  app.do.status.setStatusText(`Чат добавлен в пространство «${space.title}».`);
  app.do.navigation.showDialog(null);
}

export async function removeChatFromSpace(app: AppRuntime, { id, space_id, space_link_id }: ConversationSummary) {
  if (!space_id || !space_link_id) return;
  await changeOnServer(app, {
    request: (token) => apiDeleteChatLink(token, space_id, space_link_id),
    apply() {
      loadOf(app, space_id).revision++;
      app.do.conversations.removeFromList(id);
      app.do.status.setStatusText("Чат убран из пространства.");
      void reloadChats(app);
    },
    failure: "Не удалось убрать чат из пространства",
  });
}

/** Tells whether the user sees the folder. */
function storeAnswer(app: AppRuntime, entry: SpaceFolder): boolean {
  const folder = toSpaceChatFolder(entry);
  const isVisible = seesFolder(entry, currentUserId(app));
  loadOf(app, folder.spaceId).revision++;
  storeSpaceFolders(app, (held) => {
    if (!isVisible || app.resource(deletedFolderIds).has(folder.id)) return held.filter(({ id }) => id !== folder.id);
    const stored = held.find(({ id }) => id === folder.id);
    if (!stored) return [...held, folder];
    return held.with(held.indexOf(stored), entry.conversations ? folder : { ...folder, chatIds: stored.chatIds });
  });
  if (isVisible) mergeFolderConversations(app, [entry], app.do.conversations.upsertConversation);
  return isVisible;
}

function askToUnlinkAgent(app: AppRuntime): Promise<boolean> {
  return askToConfirm({
    title: "Удалить AI-агента из папки для всех пользователей?",
    text: "Уже открытые личные чаты сохранятся.",
    confirmLabel: "Удалить",
    danger: true,
    signal: loginSignal(app),
  });
}

function reloadChats(app: AppRuntime): Promise<void> {
  return app.do.listLoading.refreshConversationListAnew({ fresh: true });
}
