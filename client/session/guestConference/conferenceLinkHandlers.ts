import { isDesktop } from "../../core/desktop/bridge.ts";
import { apiResolveConferenceLink } from "../../core/endpoints/startReads.ts";
import { conferenceDeepLink } from "../../core/links/appLinks.ts";
import { readConferenceTokenFromUrl } from "../../core/links/linkReaders.ts";
import { announce } from "../../runtime/announce.ts";
import type { AppRuntime, Effect } from "../../runtime/runtime.ts";
import { isAdmitted } from "../terms/termsState.ts";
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
  interface Announcements {
    /** By somebody who is signed in, and wants to go on here. */
    conferenceLinkFollowed: { conferenceId: string; linkToken: string };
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

export const conferenceLinkEffects: readonly Effect[] = [
  {
    id: "conferenceLink.address",
    inputs: () => [],
    run() {
      // A browser goes by its address alone; the desktop app keeps a stored link across a restart.
      const token = readConferenceTokenFromUrl();
      if (token || !isDesktop()) setPendingConference(token);
    },
  },
  {
    id: "conferenceLink.lookUp",
    inputs: (app) => [app.slice(conferenceLink).get().pendingConferenceToken],
    run(app) {
      const link = app.slice(conferenceLink);
      const token = link.get().pendingConferenceToken;
      link.set({ conferenceLanding: null, conferenceLandingError: "" });
      if (!token) return;
      let wanted = true;
      const conferenceLandingError = "Ссылка недействительна, устарела или конференция больше недоступна.";
      apiResolveConferenceLink(token).then(
        ({ conference }) => wanted && link.set({ conferenceLanding: conference }),
        () => wanted && link.set({ conferenceLandingError }),
      );
      return () => (wanted = false);
    },
  },
  {
    id: "conferenceLink.arrive",
    inputs: (app) => [isLinkDue(app)],
    run(app) {
      if (!isLinkDue(app)) return;
      const linkToken = app.slice(conferenceLink).get().pendingConferenceToken;
      app.do.conferenceLink.forgetConferenceLink();
      // Looked up again: signing in may have taken a while.
      apiResolveConferenceLink(linkToken).then(
        ({ conference: { id } }) => announce(app, "conferenceLinkFollowed", { conferenceId: id, linkToken }),
        (error: unknown) => app.do.status.showFailedAction(error, "Не удалось открыть конференцию по ссылке"),
      );
    },
  },
];

/** A link waits for the sign-in, and in a browser for the choice between this page and the app. */
function isLinkDue(app: AppRuntime): boolean {
  const { pendingConferenceToken, conferenceLinkAutoOpen } = app.slice(conferenceLink).get();
  return pendingConferenceToken !== "" && conferenceLinkAutoOpen && isAdmitted(app);
}

function addressWithoutConference(): URL {
  const url = new URL(location.href);
  url.pathname = url.pathname.replace(/\/conference\/.*/, "/");
  url.searchParams.delete("conference");
  url.searchParams.delete("conference_token");
  return url;
}
