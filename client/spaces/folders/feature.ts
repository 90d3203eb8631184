import { dialogOf } from "../../frame/layout/lazyDialog.tsx";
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
    dialogOf("space-folder", async () => (await import("./SpaceFolderSettingsDialog.tsx")).SpaceFolderSettingsDialog),
    dialogOf("add-to-space", async () => (await import("./AddToSpaceDialog.tsx")).AddToSpaceDialog),
  ],
};
