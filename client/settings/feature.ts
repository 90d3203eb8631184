import { lazyPage } from "../frame/layout/lazyPage.tsx";
import { later } from "../runtime/later.ts";
import type { Feature } from "../runtime/runtime.ts";
import { createOwnProfileHandlers } from "./page/ownProfileHandlers.ts";

export const settingsFeature: Feature = {
  handlers: {
    ownProfile: createOwnProfileHandlers,
    settings: later(async () => (await import("./settingsHandlers.ts")).createSettingsHandlers),
  },
  hears: { ownProfileWanted: (app) => app.do.ownProfile.openOwnProfile() },
  detailsPages: {
    profile: {
      Page: lazyPage(async () => (await import("./page/OwnProfilePage.tsx")).OwnProfilePage),
    },
  },
};
