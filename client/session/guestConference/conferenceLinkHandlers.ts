import { conferenceDeepLink } from "../../core/links/appLinks.ts";
import { readConferenceTokenFromUrl } from "../../core/links/linkReaders.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { conferenceLink } from "./conferenceLink.ts";
import { clearPendingConference, setPendingConference } from "./pendingConference.ts";

export interface ConferenceLinkHandlers {
  /** For a link that reaches the running app. */
  takeConferenceLink(linkToken: string): Promise<void>;
  forgetConferenceLink(): Promise<void>;
  continueConferenceInBrowser(): Promise<void>;
  openConferenceInDesktopApp(): Promise<void>;
}

export function createConferenceLinkHandlers(app: AppRuntime): ConferenceLinkHandlers {
  const link = app.slice(conferenceLink);
  return {
    async takeConferenceLink(linkToken) {
      setPendingConference(linkToken);
      link.set({ pendingConferenceToken: linkToken.trim(), conferenceLinkAutoOpen: true });
    },
    async forgetConferenceLink() {
      clearPendingConference();
      // Left in the address, the link would come back with the next reload.
      if (readConferenceTokenFromUrl()) history.replaceState(history.state, "", addressWithoutConference());
      link.set({ pendingConferenceToken: "" });
    },
    continueConferenceInBrowser: async () => link.set({ conferenceLinkAutoOpen: true }),
    async openConferenceInDesktopApp() {
      const { conferenceLanding, pendingConferenceToken } = link.get();
      const token = (conferenceLanding?.join_link_token || pendingConferenceToken).trim();
      if (token) location.assign(conferenceDeepLink(token));
    },
  };
}

function addressWithoutConference(): URL {
  const url = new URL(location.href);
  url.pathname = url.pathname.replace(/\/conference\/.*/, "/");
  url.searchParams.delete("conference");
  url.searchParams.delete("conference_token");
  return url;
}
