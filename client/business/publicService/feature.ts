import type { SpacePagePlace } from "../../conversations/opening/returnContext.ts";
import { lazyPage } from "../../frame/layout/lazyPage.tsx";
import { later } from "../../runtime/later.ts";
import type { Feature } from "../../runtime/runtime.ts";

declare module "../../frame/navigation/navigationState.ts" {
  interface DetailsPanels {
    "public-service-profile": { readonly spaceId: string; readonly returnToSpaceDetails?: SpacePagePlace };
  }
}

/** The service of a space as its clients meet it. */
export const publicServiceFeature: Feature = {
  handlers: {
    publicService: later(async () => (await import("./publicServiceHandlers.ts")).createPublicServiceHandlers),
  },
  detailsPages: {
    "public-service-profile": {
      Page: lazyPage(async () => (await import("./PublicServicePanel.tsx")).PublicServicePanel),
    },
  },
  hears: {
    serviceProfileWanted: (app, { spaceId }) => void app.do.publicService.openPublicServiceProfile(spaceId),
    serviceLineWanted: (app, { line, intent }) => void app.do.publicService.openServiceQueueConversation(line, intent),
  },
};
