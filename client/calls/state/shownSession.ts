import { useSlice } from "../../runtime/context.ts";
import { layout } from "../../frame/layout/layoutState.ts";
import { calls } from "./callState.ts";
import { conferences } from "./conferenceState.ts";
import { conferenceSidePanel } from "./conferences/sidePanel.ts";

/** The call or conference in the panel; empty without one. */
export function useShownSessionId(): string {
  const callId = useSlice(calls, (state) => state.activeCallId);
  const conferenceId = useSlice(conferences, (state) => state.activeConferenceId);
  return callId || conferenceId;
}

/** The open conversation then shows beside the conference, and nowhere else. */
export function useIsThreadBesideCall(): boolean {
  const isInConference = useSlice(calls, (state) => state.activeCallId === "" && !state.callMinimized);
  const isActive = useSlice(conferences, (state) => state.activeConferenceId !== "");
  return useSlice(conferenceSidePanel, ({ tab }) => tab === "chat") && isInConference && isActive;
}

/** It stands before the main panel. */
export function useIsCallShownFull(): boolean {
  const isMinimized = useSlice(calls, (state) => state.callMinimized);
  return useShownSessionId() !== "" && !isMinimized;
}

/** A conference that stands before the chat list as well. */
export function useIsWorkspaceExpanded(): boolean {
  const isFull = useIsCallShownFull();
  const isPhone = useSlice(layout, (state) => state.layoutMode === "phone");
  const isExpanded = useSlice(conferences, (state) => state.activeConferenceId !== "" && state.isWorkspaceExpanded);
  return isFull && isExpanded && !isPhone;
}
