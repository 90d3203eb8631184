import { navigation, type SidebarScope } from "../../frame/navigation/navigationState.ts";
import { isSameRecord } from "../../records/sameRecord.ts";
import { useSlice } from "../../runtime/context.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import type { ChatFolder } from "../folders/personalFolders.ts";
import { findSpace } from "../list/conversationList.ts";

export interface SpaceChatFolder extends ChatFolder {
  readonly spaceId: string;
  /** This user's own choice. */
  readonly hiddenFromAllChats: boolean;
  /** A queue of clients' requests or the archive of one. `chatIds` leaves those chats out: they tell themselves where they stand. */
  readonly isServiceManaged: boolean;
}

/** The folder of a queue stands here under its own id too, for the service chats in it. */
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

export interface FolderSettingsTarget {
  readonly spaceId: string;
  /** None for a new one. */
  readonly folderId?: string;
  /** Opened by the contact centre, where the folders that it uses may be changed. */
  readonly fromContactCentre?: boolean;
}

declare module "../../frame/navigation/navigationState.ts" {
  interface Dialogs {
    "space-folder": FolderSettingsTarget;
    "add-to-space": { readonly entryId: string };
  }
}

/** By space, the service chats that its folders were last seen to hold. Who may work on one need not be listed in it. */
export const queuedChatIds = defineResource("queuedChatIds", "account", () => new Map<string, readonly string[]>());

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
    if (folder.isServiceManaged) foldersByChat.set(folder.id, [folder]);
    for (const chatId of folder.chatIds) foldersByChat.set(chatId, [...(foldersByChat.get(chatId) ?? []), folder]);
  }
  const shown = scopeTarget(app)?.folder;
  store.set({ folders, foldersByChat, revision: revision + 1 });
  if (shown && !scopeTarget(app)) {
    const id = shown.spaceId;
    app.do.navigation.turnList({ sidebarScope: findSpace(app, id) ? { kind: "space", id } : null });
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
