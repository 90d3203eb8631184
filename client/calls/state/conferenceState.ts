import type { Conference } from "../../records/conference.ts";
import type { ConferenceOccurrence, PlanningCapabilities } from "../../records/conferencePlan.ts";
import type { ConferenceSessionSummary } from "../../records/conferenceSession.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";

/** What fills the planner's form when it opens. */
export interface ConferencePlannerDraft {
  /** A meeting in this chat; a conference of its own without it. */
  readonly chatId?: string;
  /** The chat has a conference already: this plans a further meeting in it, so it does not start at once. */
  readonly scheduleInChat?: boolean;
  readonly spaceId?: string;
  readonly title?: string;
}

declare module "../../frame/navigation/navigationState.ts" {
  interface DetailsPanels {
    /** The way into a conference, and its settings. While this device is in it, the call panel stands before the page. */
    conference: { readonly conferenceId: string; readonly settingsOpen?: boolean };
    "conference-planner": ConferencePlannerDraft;
    /** A meeting that was held. */
    "conference-session": { readonly sessionId: string };
    /** A meeting of a plan, whether to come, missed or cancelled. */
    "conference-occurrence": { readonly occurrenceId: string };
  }
}

export const conferences = defineSlice("conferences", "account", () => ({
  /** The last one that changed comes first. */
  list: [] as readonly Conference[],
  /**
   * Whose media room this device is in: always one with a join token, or empty. The panel shows it unless it shows a
   * call, and `callMinimized` holds for both.
   */
  activeConferenceId: "",
  /** In full, it takes the place of the chat list too. */
  isWorkspaceExpanded: true,
  joiningConferenceId: "",
  conferenceHistory: [] as readonly ConferenceSessionSummary[],
  occurrenceHistory: [] as readonly ConferenceOccurrence[],
  planningCapabilities: { enabled: false } as PlanningCapabilities,
}));

export function toggleWorkspace(app: AppRuntime): void {
  app.slice(conferences).set(({ isWorkspaceExpanded }) => ({ isWorkspaceExpanded: !isWorkspaceExpanded }));
}

export function activeConferenceOf(app: AppRuntime): Conference | undefined {
  return findConference(app, app.slice(conferences).get().activeConferenceId);
}

export function findConference(app: AppRuntime, conferenceId: string): Conference | undefined {
  return app
    .slice(conferences)
    .get()
    .list.find(({ id }) => id === conferenceId);
}
