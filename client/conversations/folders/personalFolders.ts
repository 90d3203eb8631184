import { navigation } from "../../frame/navigation/navigationState.ts";
import type { PersonalFolder } from "../../records/folder.ts";
import { isSameRecord } from "../../records/sameRecord.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";

/** A folder only names its chats: what they say stands in the chat list, which events keep current. */
export interface ChatFolder {
  readonly id: string;
  readonly title: string;
  readonly chatIds: readonly string[];
}

export type FolderIdsByChat = ReadonlyMap<string, readonly string[]>;

declare module "../../frame/navigation/navigationState.ts" {
  interface Dialogs {
    "new-folder": { readonly seedConversationId?: string };
    "rename-folder": { readonly folder: ChatFolder };
    "delete-folder": { readonly folder: ChatFolder };
  }
}

/** Written only by `storeFolders`. */
export const personalFolders = defineSlice("personalFolders", "account", () => ({
  folders: [] as readonly ChatFolder[],
  /** So that an event costs the same with twenty folders as with none. */
  folderIdsByChat: new Map() as FolderIdsByChat,
}));

export function toChatFolder({ folder, conversations }: PersonalFolder): ChatFolder {
  return { id: folder.id, title: folder.title, chatIds: conversations?.map(({ id }) => id) ?? [] };
}

/** A list that was narrowed to a folder which is gone shows all chats again. */
export function storeFolders(app: AppRuntime, change: (held: readonly ChatFolder[]) => readonly ChatFolder[]): void {
  const held = app.slice(personalFolders);
  const folders = change(held.get().folders);
  if (isSameRecord(folders, held.get().folders)) return;
  const folderIdsByChat = new Map<string, string[]>();
  for (const { id, chatIds } of folders) {
    for (const chatId of chatIds) folderIdsByChat.set(chatId, [...(folderIdsByChat.get(chatId) ?? []), id]);
  }
  held.set({ folders, folderIdsByChat });
  const scope = app.slice(navigation).get().sidebarScope;
  if (scope?.kind === "folder" && !folders.some(({ id }) => id === scope.id)) {
    app.do.navigation.turnList({ sidebarScope: null });
  }
}
