import {
  apiAddFolderItem,
  apiCreateFolder,
  apiDeleteFolder,
  apiRemoveFolderItem,
  apiRenameFolder,
} from "../../core/endpoints/folders.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import type { PersonalFolder } from "../../records/folder.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { openConversation } from "../history/openConversation.ts";
import { changeOnServer } from "../list/changeOnServer.ts";
import { storeFolders, toChatFolder } from "./personalFolders.ts";

/** The two that take a title answer with the reason of a failure, which the dialog shows beside what was typed. */
export interface FolderHandlers {
  createPersonalFolder(title: string, seedConversationId?: string): Promise<string>;
  renamePersonalFolder(folderId: string, title: string): Promise<string>;
  deletePersonalFolder(folderId: string): Promise<void>;
  addChatToFolder(conversationId: string, folderId: string): Promise<void>;
  removeChatFromFolder(folderId: string, conversationId: string): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    folders: FolderHandlers;
  }
}

export function createFolderHandlers(app: AppRuntime): FolderHandlers {
  const closeDialog = () => app.do.navigation.showDialog(null);

  function storeFolder(answer: PersonalFolder, statusText: string) {
    const folder = toChatFolder(answer);
    storeFolders(app, (held) => {
      const place = held.findIndex(({ id }) => id === folder.id);
      return place < 0 ? [...held, folder] : held.with(place, folder);
    });
    app.do.status.setStatusText(statusText);
  }

  async function saveTitle(
    request: (accessToken: string) => Promise<PersonalFolder>,
    apply: (answer: PersonalFolder) => unknown,
    failureText: string,
  ): Promise<string> {
    let reason = "";
    await changeOnServer(app, {
      request,
      apply(answer) {
        closeDialog();
        return apply(answer);
      },
      failure: (error) => (reason = describeFailure(error, failureText)),
    });
    return reason;
  }

  const folders: FolderHandlers = {
    createPersonalFolder: (title, seedConversationId) =>
      saveTitle(
        (token) => apiCreateFolder(token, { title }),
        async (answer) => {
          const { id } = answer.folder;
          storeFolder(answer, `Папка «${answer.folder.title}» создана.`);
          app.do.navigation.showInList({ sidebarScope: { kind: "folder", id } });
          if (seedConversationId) await folders.addChatToFolder(seedConversationId, id);
        },
        "Не удалось создать папку",
      ),

    renamePersonalFolder: (folderId, title) =>
      saveTitle(
        (token) => apiRenameFolder(token, folderId, { title }),
        (answer) => storeFolder(answer, `Настройки папки «${answer.folder.title}» сохранены.`),
        "Не удалось обновить папку",
      ),

    async deletePersonalFolder(folderId) {
      await changeOnServer(app, {
        request: (token) => apiDeleteFolder(token, folderId),
        apply() {
          storeFolders(app, (held) => held.filter(({ id }) => id !== folderId));
          app.do.status.setStatusText("Папка удалена.");
        },
        failure: "Не удалось удалить папку",
      });
      closeDialog();
    },

    addChatToFolder: (conversationId, folderId) =>
      changeOnServer(app, {
        request: (token) => apiAddFolderItem(token, folderId, conversationId),
        apply: (answer) => storeFolder(answer, "Чат добавлен в папку."),
        failure: "Не удалось добавить чат в папку",
      }),

    removeChatFromFolder: (folderId, conversationId) =>
      changeOnServer(app, {
        request: (token) => apiRemoveFolderItem(token, folderId, conversationId),
        apply(answer) {
          storeFolder(answer, "Чат удален из папки.");
          const isShown = app.slice(navigation).get().sidebarScope?.id === folderId;
          const isOpen = app.slice(openConversation).get().activeConversationId === conversationId;
          if (isShown && isOpen) app.do.opening.closeConversation();
        },
        failure: "Не удалось удалить чат из папки",
      }),
  };
  return folders;
}
