import { navigation, type SidebarScope } from "../../frame/navigation/navigationState.ts";
import type { SpaceFolder } from "../../records/folder.ts";
import { isSameRecord } from "../../records/sameRecord.ts";
import { useSlice } from "../../runtime/context.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { toChatFolder, type ChatFolder } from "../folders/personalFolders.ts";
import { findSpace } from "../list/conversationList.ts";

export interface SpaceChatFolder extends ChatFolder {
  readonly spaceId: string;
  /** This user's own choice. */
  readonly hiddenFromAllChats: boolean;
}

export type SpaceFoldersByChat = ReadonlyMap<string, readonly SpaceChatFolder[]>;

export interface ScopeTarget {
  readonly spaceId: string;
  readonly folder?: SpaceChatFolder;
}

/** The folders of all spaces that the user sees. Written only by `storeSpaceFolders`. */
export const spaceFolders = defineSlice("spaceFolders", "account", () => ({
  folders: [] as readonly SpaceChatFolder[],
  /** So that an event costs the same with twenty folders as with none. */
  foldersByChat: new Map() as SpaceFoldersByChat,
  /** Rises with every answer: it may have changed what is not kept here, such as who sees a folder. */
  revision: 0,
}));

export const spaceFolderDialogs = defineSlice("spaceFolderDialogs", "account", () => ({
  /** Without a folder, a new one is being made. */
  folderSettingsTarget: null as { readonly spaceId: string; readonly folderId?: string } | null,
  addToSpaceConversationId: "",
}));

export function toSpaceChatFolder(entry: SpaceFolder): SpaceChatFolder {
  const { space_id, hidden_from_all_chats } = entry.folder;
  return { ...toChatFolder(entry), spaceId: space_id, hiddenFromAllChats: Boolean(hidden_from_all_chats) };
}

/** A list that was narrowed to a folder which is gone shows that folder's space. */
export function storeSpaceFolders(
  app: AppRuntime,
  change: (held: readonly SpaceChatFolder[]) => readonly SpaceChatFolder[],
): void {
  const store = app.slice(spaceFolders);
  const { folders: held, foldersByChat: before, revision } = store.get();
  const folders = change(held);
  if (isSameRecord(folders, held)) return store.set({ revision: revision + 1 });
  const foldersByChat = new Map<string, SpaceChatFolder[]>();
  for (const folder of folders) {
    for (const chatId of folder.chatIds) foldersByChat.set(chatId, [...(foldersByChat.get(chatId) ?? []), folder]);
  }
  const shown = scopeTarget(app)?.folder;
  store.set({ folders, foldersByChat, revision: revision + 1 });
  if (shown && !scopeTarget(app)) {
    const id = shown.spaceId;
    app.slice(navigation).set({ sidebarScope: findSpace(app, id) ? { kind: "space", id } : null });
  }
  // A chat that has left its last folder may have been listed, or hidden from its space, only for that folder's sake.
  if (before.keys().some((id) => !foldersByChat.has(id)))
    void app.do.listLoading.refreshConversationListAnew({ fresh: true });
}

/** The space that the list is narrowed to, by itself or through one of its folders. */
export function scopeTarget(app: AppRuntime): ScopeTarget | undefined {
  return sidebarScopeTarget(app.slice(navigation).get().sidebarScope, app.slice(spaceFolders).get().folders);
}

export function useScopeTarget(): ScopeTarget | undefined {
  return sidebarScopeTarget(
    useSlice(navigation, (place) => place.sidebarScope),
    useSlice(spaceFolders, (state) => state.folders),
  );
}

function sidebarScopeTarget(scope: SidebarScope | null, folders: readonly SpaceChatFolder[]): ScopeTarget | undefined {
  if (scope?.kind === "space") return { spaceId: scope.id };
  const folder = folders.find(({ id }) => scope?.kind === "spaceFolder" && id === scope.id);
  return folder && { spaceId: folder.spaceId, folder };
}
