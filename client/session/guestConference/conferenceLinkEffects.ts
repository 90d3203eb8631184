import { apiResolveConferenceLink } from "../../core/endpoints/conferences.ts";
import { announce } from "../../runtime/announce.ts";
import type { AppRuntime, Effect } from "../../runtime/runtime.ts";
import { isAdmitted } from "../terms/termsState.ts";
import { conferenceLink } from "./conferenceLink.ts";

declare module "../../runtime/runtime.ts" {
  interface Announcements {
    /** By somebody who is signed in, and wants to go on here. */
    conferenceLinkFollowed: { conferenceId: string; linkToken: string };
  }
}

export const conferenceLinkEffects: readonly Effect[] = [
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
