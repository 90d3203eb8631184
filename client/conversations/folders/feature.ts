import { dialogOf } from "../../frame/layout/lazyDialog.tsx";
import { later } from "../../runtime/later.ts";
import type { Feature } from "../../runtime/runtime.ts";
import { currentSessionKey } from "../../session/sessionState.ts";
import { isAdmitted } from "../../session/terms/termsState.ts";
import { refreshFoldersAndChannels } from "./folderLoading.ts";
import { storeFolders } from "./personalFolders.ts";

export const foldersFeature: Feature = {
  handlers: { folders: later(async () => (await import("./folderHandlers.ts")).createFolderHandlers) },
  effects: [
    {
      id: "folders.startLoads",
      inputs: (app) => [isAdmitted(app), currentSessionKey(app)],
      run: (app) => void (isAdmitted(app) && refreshFoldersAndChannels(app)),
    },
  ],
  catchUp: async (app, keys) => keys.has("all") && refreshFoldersAndChannels(app),
  hears: {
    conversationRemoved: (app, { entryIds }) =>
      storeFolders(app, (held) =>
        held.map((folder) => ({ ...folder, chatIds: folder.chatIds.filter((id) => !entryIds.includes(id)) })),
      ),
  },
  dialogs: [
    dialogOf("new-folder", async () => (await import("./FolderDialog.tsx")).NewFolderDialog),
    dialogOf("rename-folder", async () => (await import("./FolderDialog.tsx")).RenameFolderDialog),
    dialogOf("delete-folder", async () => (await import("./FolderDialog.tsx")).DeleteFolderDialog),
  ],
};
