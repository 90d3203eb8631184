import { navigation } from "../../frame/navigation/navigationState.ts";
import type { Conference } from "../../records/conference.ts";
import type { ResumeMediaRequest } from "../engine/room/CallRoomHandle.ts";
import { keepIfSame } from "../../records/sameRecord.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { findConference } from "./conferenceState.ts";

export type ConferenceWaitPhase = "waiting" | "connecting" | "complete" | "failed" | "paused";

/** Waiting for a conference that this user cannot start. */
export interface ConferenceJoinWait {
  readonly conferenceId: string;
  readonly phase: ConferenceWaitPhase;
  /** Why it takes longer, or why it has ended. */
  readonly error: string;
}

/** What the pages and dialogs of conferences draw besides the records. */
export const conferenceView = defineSlice("conferenceView", "account", () => ({
  conferenceWait: null as ConferenceJoinWait | null,
  /** The session that this device has joined only to show its screen. */
  presentationOnlySessionId: "",
  /** The user has answered it, and the server may not know yet. */
  suppressedConferenceRing: "",
  /** By user, as the media room of the active conference hears it. */
  mutedByUser: {} as Readonly<Record<string, boolean>>,
  /** For the panel, after a reload. */
  resumeMedia: null as ResumeMediaRequest | null,
}));

export function noteMuted(app: AppRuntime, mutedByUser: Readonly<Record<string, boolean>>): void {
  app.slice(conferenceView).set((view) => ({ mutedByUser: keepIfSame(view.mutedByUser, mutedByUser) }));
}

/** The panel has switched on again what was on before the reload. */
export function endResume(app: AppRuntime, key: string): void {
  if (app.slice(conferenceView).get().resumeMedia?.key === key) app.slice(conferenceView).set({ resumeMedia: null });
}

/** One call of this user into one session: the next one rings anew. */
export function invitationKey({ id, active_session_id, current_user_invitation_generation }: Conference): string {
  return `${active_session_id || id}:${current_user_invitation_generation ?? 1}`;
}

/** The conference whose page is open, which need not be the one in the call panel. */
export function selectedConference(app: AppRuntime): Conference | undefined {
  const panel = app.slice(navigation).get().detailsPanel;
  return panel?.type === "conference" ? findConference(app, panel.conferenceId) : undefined;
}
