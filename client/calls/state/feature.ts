import { startPeriodicTask } from "../../core/scheduling/periodicTask.ts";
import { onDemand } from "../../frame/onDemand.ts";
import { later } from "../../runtime/later.ts";
import type { AppRuntime, Feature } from "../../runtime/runtime.ts";
import { isConnected } from "../../session/login.ts";
import { isAdmitted } from "../../session/terms/termsState.ts";
import { calls } from "./callState.ts";
import { conferences } from "./conferenceState.ts";
import { findConferences } from "./conferences/findConferences.ts";
import { reloadMarker } from "./conferences/reloadMarker.ts";
import { refreshCalls } from "./refreshCalls.ts";

const CALLS_POLL_MS = 4000;
const CONFERENCES_POLL_MS = 15_000;

export const callsFeature: Feature = {
  handlers: {
    calls: later(async () => (await import("./callHandlers.ts")).createCallHandlers),
    outsideCalls: later(async () => (await import("./outsideRequests.ts")).createOutsideCallHandlers),
    conferences: later(
      async () => (await import("./conferences/createConferenceHandlers.ts")).createConferenceHandlers,
    ),
    conferenceManagement: later(
      async () => (await import("./conferences/conferenceManagement.ts")).createConferenceManagementHandlers,
    ),
  },
  hears: {
    conferenceLinkFollowed(app, { conferenceId, linkToken }) {
      app.do.navigation.selectSidebarFilter("calls");
      void app.do.conferences.openConferenceById(conferenceId, linkToken);
    },
  },
  catchUp: async (app, keys, signal) => keys.has("all") && refreshBoth(app, signal),
  effects: [
    {
      // Read when the socket has opened: whatever happens after that comes as an event.
      id: "calls.list",
      inputs: (app) => [isAdmitted(app), isConnected(app), app.account],
      run(app) {
        if (!isAdmitted(app)) return;
        if (isConnected(app)) return void refreshBoth(app);
        // Without the socket nobody tells who rings.
        const polls = [
          startPeriodicTask((signal) => refreshCalls(app, signal), CALLS_POLL_MS, { immediate: false }),
          startPeriodicTask(() => findConferences(app), CONFERENCES_POLL_MS, { immediate: false }),
        ];
        return () => polls.forEach((poll) => poll.stop());
      },
    },
  ],
};

export const liveCallsFeature = onDemand("liveCalls", {
  wakesOn: [
    ...["created", "invite", "invite.resolved", "updated", "ended", "participant.updated"].map(
      (news) => `call.${news}`,
    ),
    // Of a conference that is not known, nothing else matters. One that is may end while the code loads.
    ...["created", "invite", "updated", "ended", "planned.invited"].map((news) => `conference.${news}`),
  ],
  when: (app) =>
    app.resource(reloadMarker).due !== null ||
    Object.keys(app.slice(calls).get().callsById).length > 0 ||
    app.slice(conferences).get().list.length > 0,
  load: async () => (await import("./liveCalls.ts")).liveCalls,
});

function refreshBoth(app: AppRuntime, signal?: AbortSignal) {
  return Promise.all([refreshCalls(app, signal), findConferences(app)]);
}
