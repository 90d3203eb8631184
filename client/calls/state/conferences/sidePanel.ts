import type { AppRuntime } from "../../../runtime/runtime.ts";
import { defineSlice } from "../../../runtime/slice.ts";

export type ConferenceSideTab = "participants" | "chat" | "moderation";

/** What stands beside the stage of the conference in the panel. */
export const conferenceSidePanel = defineSlice("conferenceSidePanel", "account", () => ({
  tab: null as ConferenceSideTab | null,
  /** In the list of participants the user looks for somebody to invite. */
  inviteSearchOpen: false,
  /** Rises when the user asks who waits at the door. */
  requestsWanted: 0,
}));

export function openConferenceSidePanel(app: AppRuntime, tab: ConferenceSideTab): void {
  app.slice(conferenceSidePanel).set({ tab });
}

export function openInviteSearch(app: AppRuntime): void {
  app.slice(conferenceSidePanel).set({ tab: "participants", inviteSearchOpen: true });
}

export function closeInviteSearch(app: AppRuntime): void {
  app.slice(conferenceSidePanel).set({ inviteSearchOpen: false });
}

/** Leads to those who wait at the door, also in a list that is open already. */
export function showJoinRequests(app: AppRuntime): void {
  app.slice(conferenceSidePanel).set(({ requestsWanted }) => ({
    tab: "participants",
    requestsWanted: requestsWanted + 1,
  }));
}

/** A second press on what has opened a tab closes it. */
export function toggleSidePanel(app: AppRuntime, tab: ConferenceSideTab): void {
  app.slice(conferenceSidePanel).set((held) => ({ tab: held.tab === tab ? null : tab }));
}

export function closeConferenceSidePanel(app: AppRuntime): void {
  app.slice(conferenceSidePanel).set({ tab: null });
}
