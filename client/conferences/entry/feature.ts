import { lazyDialog } from "../../frame/layout/lazyDialog.tsx";
import { lazyPage } from "../../frame/layout/lazyPage.tsx";
import type { Feature } from "../../runtime/runtime.ts";
import { conferenceLink } from "../../session/guestConference/conferenceLink.ts";

export const conferencePagesFeature: Feature = {
  detailsPages: {
    conference: {
      Page: lazyPage(async () => (await import("./ConferencePage.tsx")).ConferencePage),
      keyOf: ({ conferenceId }) => conferenceId,
    },
    "conference-planner": {
      Page: lazyPage(async () => (await import("../planner/ConferenceCreatePage.tsx")).ConferenceCreatePage),
      keyOf: ({ chatId = "" }) => chatId,
    },
  },
  dialogs: [
    lazyDialog({
      slice: conferenceLink,
      // Whoever is not signed in has the page of the invitation instead.
      isOpen: ({ pendingConferenceToken, conferenceLinkAutoOpen, conferenceLanding, conferenceLandingError }) =>
        Boolean(pendingConferenceToken && (conferenceLanding || conferenceLandingError)) && !conferenceLinkAutoOpen,
      load: async () => (await import("./ConferenceLinkDialog.tsx")).ConferenceLinkDialog,
      close: (app) => app.do.conferenceLink.forgetConferenceLink(),
    }),
  ],
};
