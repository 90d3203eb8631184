import { lazy } from "react";
import { later } from "../runtime/later.ts";
import type { Feature } from "../runtime/runtime.ts";
import { createOwnProfileHandlers } from "./page/ownProfileHandlers.ts";
import { personalMediaFeature } from "../calls/engine/personalMedia/feature.ts";

export const settingsFeature: Feature = {
  ...personalMediaFeature,
  handlers: {
    ...personalMediaFeature.handlers,
    ownProfile: createOwnProfileHandlers,
    settings: later(async () => (await import("./settingsHandlers.ts")).createSettingsHandlers),
    discovery: later(async () => (await import("./discovery/discoveryHandlers.ts")).createDiscoveryHandlers),
  },
  detailsPages: {
    profile: {
      Page: lazy(async () => ({ default: (await import("./page/OwnProfilePage.tsx")).OwnProfilePage })),
      onClose: (app) => app.do.ownProfile.resetProfileDraft(),
    },
  },
};
