import { lazyPage } from "../../frame/layout/lazyPage.tsx";
import type { Feature } from "../../runtime/runtime.ts";

export const callsListFeature: Feature = {
  detailsPages: {
    "conference-session": {
      Page: lazyPage(async () => (await import("./ConferenceSessionPage.tsx")).ConferenceSessionPage),
    },
    "conference-occurrence": {
      Page: lazyPage(async () => (await import("./ConferenceOccurrencePage.tsx")).ConferenceOccurrencePage),
    },
  },
};
