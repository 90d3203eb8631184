import { lazyPage } from "../../frame/layout/lazyPage.tsx";
import type { SpaceSettingsTab } from "../../records/space.ts";
import type { Feature } from "../../runtime/runtime.ts";
import { closeSpacePages } from "../../spaces/spaceState.ts";

declare module "../../frame/navigation/navigationState.ts" {
  interface DetailsPanels {
    "space-service-dashboard": { readonly spaceId: string; readonly returnTab?: SpaceSettingsTab };
  }
}

export const dashboardFeature: Feature = {
  detailsPages: {
    "space-service-dashboard": {
      Page: lazyPage(async () => (await import("./ServiceQueueDashboard.tsx")).ServiceQueueDashboard),
      onClose: closeSpacePages,
    },
  },
};
