import { lazyPage } from "../../frame/layout/lazyPage.tsx";
import type { Feature } from "../../runtime/runtime.ts";
import { closeSpacePages } from "../../spaces/spaceState.ts";

declare module "../../frame/navigation/navigationState.ts" {
  interface DetailsPanels {
    "space-telephony": { readonly spaceId: string };
  }
}

export const telephonyFeature: Feature = {
  spaceParts: async () => ({ commands: [(await import("./telephonyCommand.ts")).telephonyCommand] }),
  detailsPages: {
    "space-telephony": {
      Page: lazyPage(async () => (await import("./SpaceTelephonySettingsPage.tsx")).SpaceTelephonySettingsPage),
      onClose: closeSpacePages,
    },
  },
};
