import { spaceFolderDialogs } from "../../conversations/spaceFolders/spaceFolders.ts";
import { lazyDialog } from "../../frame/layout/lazyDialog.tsx";
import { lazyPage } from "../../frame/layout/lazyPage.tsx";
import type { Feature } from "../../runtime/runtime.ts";

declare module "../../frame/navigation/navigationState.ts" {
  interface DetailsPanels {
    "space-folder-agent-picker": { readonly spaceId: string; readonly folderId: string };
  }
}

export const spaceFolderScreensFeature: Feature = {
  detailsPages: {
    "space-folder-agent-picker": {
      Page: lazyPage(async () => (await import("./FolderAgentPickerPage.tsx")).FolderAgentPickerPage),
    },
  },
  dialogs: [
    lazyDialog({
      slice: spaceFolderDialogs,
      isOpen: (state) => Boolean(state.folderSettingsTarget || state.addToSpaceConversationId),
      load: async () => (await import("./SpaceFolderDialogs.tsx")).SpaceFolderDialogs,
      close: (app) => app.slice(spaceFolderDialogs).set(spaceFolderDialogs.initial()),
    }),
  ],
};
