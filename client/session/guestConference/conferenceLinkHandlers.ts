import { isDesktop } from "../../core/desktop/bridge.ts";
import { conferenceDeepLink } from "../../core/links/appLinks.ts";
import { readConferenceTokenFromUrl } from "../../core/links/linkReaders.ts";
import { onDemand } from "../../frame/onDemand.ts";
import type { AppRuntime, Effect } from "../../runtime/runtime.ts";
import { conferenceLink } from "./conferenceLink.ts";
import { clearPendingConference, setPendingConference } from "./pendingConference.ts";

export interface ConferenceLinkHandlers {
  /** For a link that reaches the running app. */
  takeConferenceLink(linkToken: string): void;
  forgetConferenceLink(): void;
  continueConferenceInBrowser(): void;
  openConferenceInDesktopApp(): void;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    conferenceLink: ConferenceLinkHandlers;
  }
}

export function createConferenceLinkHandlers(app: AppRuntime): ConferenceLinkHandlers {
  const link = app.slice(conferenceLink);
  return {
    takeConferenceLink(linkToken) {
      setPendingConference(linkToken);
      link.set({ pendingConferenceToken: linkToken.trim(), conferenceLinkAutoOpen: true });
    },
    forgetConferenceLink() {
      clearPendingConference();
      // Left in the address, the link would come back with the next reload.
      if (readConferenceTokenFromUrl()) history.replaceState(history.state, "", addressWithoutConference());
      link.set({ pendingConferenceToken: "" });
    },
    continueConferenceInBrowser: () => link.set({ conferenceLinkAutoOpen: true }),
    openConferenceInDesktopApp() {
      const { conferenceLanding, pendingConferenceToken } = link.get();
      const token = (conferenceLanding?.join_link_token || pendingConferenceToken).trim();
      if (token) location.assign(conferenceDeepLink(token));
    },
  };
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
export const conferenceLinkFeature = onDemand("conferenceLink", {
  when: (app) => app.slice(conferenceLink).get().pendingConferenceToken !== "",
  load: async () => ({ effects: (await import("./conferenceLinkEffects.ts")).conferenceLinkEffects }),
});

function addressWithoutConference(): URL {
  const url = new URL(location.href);
  url.pathname = url.pathname.replace(/\/conference\/.*/, "/");
  url.searchParams.delete("conference");
  url.searchParams.delete("conference_token");
  return url;
}
