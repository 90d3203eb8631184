import { isDesktop } from "../../core/desktop/bridge.ts";
import { readConferenceTokenFromUrl } from "../../core/links/linkReaders.ts";
import { onDemand, type FeatureOnDemand } from "../../frame/onDemand.ts";
import { later } from "../../runtime/later.ts";
import type { Effect } from "../../runtime/runtime.ts";
import { conferenceLink } from "./conferenceLink.ts";
import type { ConferenceLinkHandlers } from "./conferenceLinkHandlers.ts";
import { setPendingConference } from "./pendingConference.ts";

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    conferenceLink: ConferenceLinkHandlers;
  }
}

export const conferenceLinkAddress: Effect = {
  id: "conferenceLink.address",
  inputs: () => [],
  run() {
    // A browser goes by its address alone; the desktop app keeps a stored link across a restart.
    const token = readConferenceTokenFromUrl();
    if (token || !isDesktop()) setPendingConference(token);
  },
};

/** Most starts have no link to follow. */
export const conferenceLinkFeature: FeatureOnDemand = {
  ...onDemand("conferenceLink", {
    when: (app) => app.slice(conferenceLink).get().pendingConferenceToken !== "",
    load: async () => ({ effects: (await import("./conferenceLinkEffects.ts")).conferenceLinkEffects }),
  }),
  handlers: {
    conferenceLink: later(async () => (await import("./conferenceLinkHandlers.ts")).createConferenceLinkHandlers),
  },
};
