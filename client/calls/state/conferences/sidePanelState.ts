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
