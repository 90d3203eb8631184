import { isDesktop } from "../../core/desktop/bridge.ts";
import { apiResolveConferenceLink } from "../../core/endpoints/startReads.ts";
import { conferenceDeepLink } from "../../core/links/appLinks.ts";
import { readConferenceTokenFromUrl } from "../../core/links/linkReaders.ts";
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
      app.do.conferenceLink.forgetConferenceLink();
      app.do.status.setErrorText("Не удалось открыть конференцию по ссылке: в этой версии Велмо конференций ещё нет.");
    },
  },
];

/** A link waits for the sign-in, and no longer. */
function isLinkDue(app: AppRuntime): boolean {
  return app.slice(conferenceLink).get().pendingConferenceToken !== "" && isAdmitted(app);
}

function addressWithoutConference(): URL {
  const url = new URL(location.href);
  url.pathname = url.pathname.replace(/\/conference\/.*/, "/");
  url.searchParams.delete("conference");
  url.searchParams.delete("conference_token");
  return url;
}
