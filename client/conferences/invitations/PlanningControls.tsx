import {
  applyConferenceSnapshot,
  invalidateConferencesRefresh,
} from "../../calls/state/conferences/conferenceIntake.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import type { Conference } from "../../records/conference.ts";
import { useApp } from "../../runtime/context.ts";
import { usePlanningCapabilities } from "../planner/usePlanningCapabilities.ts";
import { ConferenceCalendarDownload } from "./ConferenceCalendarDownload.tsx";
import { ConferenceInvitationsPanel } from "./ConferenceInvitationsPanel.tsx";

interface PlanningControlsProps {
  conference: Conference;
  /** Whoever may not change the plan still takes it into their calendar. */
  manages: boolean;
}

/** What belongs to a plan, wherever it is shown. */
export function PlanningControls({ conference, manages }: PlanningControlsProps) {
  const app = useApp();
  usePlanningCapabilities();

  function takeIn(updated: Conference) {
    invalidateConferencesRefresh(app);
    applyConferenceSnapshot(app, updated);
    // The page of one meeting of a series goes on with the next one.
    if (app.slice(navigation).get().detailsPanel?.type !== "conference-occurrence") return;
    const next = updated.planning?.next_occurrence;
    if (next) app.do.navigation.openDetailsPanel({ type: "conference-occurrence", occurrenceId: next.id });
    else app.do.navigation.closeDetailsPanel();
  }

  return (
    <>
      {manages && <ConferenceInvitationsPanel conference={conference} onUpdated={takeIn} />}
      {conference.status !== "cancelled" && <ConferenceCalendarDownload conference={conference} />}
    </>
  );
}
