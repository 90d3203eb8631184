import type { DetailsPanel } from "../../../frame/navigation/navigationState.ts";
import type { Conference } from "../../../records/conference.ts";
import type { ParticipantUpdate } from "../../engine/room/CallRoomHandle.ts";
import type { Entry } from "../interruption.ts";
import type { ConferencePlannerDraft } from "../conferenceState.ts";

/** Into a conference and out of it. A failure is told on the shell's error line. */
export interface ConferenceHandlers {
  /** Reads it and shows its page. A guest brings the token of the link that has led here. */
  openConferenceById(conferenceId: string, linkToken?: string): Promise<void>;
  /** Shows the page of a meeting that was held. */
  openConferenceSession(sessionId: string): Promise<void>;
  /** Always enters muted and without camera. */
  joinConference(
    conferenceId: string,
    options?: { password?: string; presentationOnly?: boolean; invited?: Conference },
  ): Promise<void>;
  /** Enters the conference of a chat, by default of the open one, starts it, or opens the planner for it. */
  startGroupConferenceCall(conversationId?: string): Promise<void>;
  leaveConference(conferenceId: string): Promise<void>;
  /** A planned conference is cancelled, a running one ended for everybody. */
  endConference(conferenceId: string): Promise<void>;
  /** Asks an organiser whether to leave or to end; anybody else leaves. */
  declineConference(conferenceId: string): Promise<void>;
  dismissConferenceInvite(conference: Conference): Promise<void>;
  /** On the page of a conference that this user cannot start: see `conferenceWait`. */
  pauseConferenceWait(): Promise<void>;
  resumeConferenceWait(): Promise<void>;
  returnFromConference(conferenceId: string): Promise<void>;
  openConferenceCreatePage(draft?: ConferencePlannerDraft): Promise<void>;
  /** Plans a further meeting in the chat of a conference. */
  scheduleConferenceInChat(conferenceId: string): Promise<void>;
  /**
   * Takes in what that planner has saved, and shows it if the user still waits there. A meeting that has begun is entered,
   * beside whatever they look at by now, unless they have taken a call since.
   */
  completeConferenceCreate(conference: Conference, planner: DetailsPanel, entry: Entry): Promise<void>;
}

/** What its organiser, or a participant, changes about a conference. */
export interface ConferenceManagementHandlers {
  openChatConferenceSettings(conversationId: string): Promise<void>;
  openConferenceSettings(conferenceId: string): Promise<void>;
  toggleConferenceRecording(conferenceId: string): Promise<void>;
  retryConferenceTranscription(conferenceId: string): Promise<void>;
  toggleConferenceJoinPolicy(conferenceId: string): Promise<void>;
  /** Tells whether it was saved, so that the form knows when to forget what was typed. */
  saveConferencePassword(conferenceId: string, change: { enabled: boolean; password: string }): Promise<boolean>;
  setConferenceAutoRecording(conferenceId: string, on: boolean): Promise<void>;
  copyConferenceLink(linkToken: string | undefined): Promise<void>;
  answerConferenceJoinRequest(conferenceId: string, userId: string, approve: boolean): Promise<void>;
  updateConferenceParticipant(conferenceId: string, change: ParticipantUpdate): Promise<void>;
}

declare module "../../../runtime/runtime.ts" {
  interface Handlers {
    conferences: ConferenceHandlers;
    conferenceManagement: ConferenceManagementHandlers;
  }
}
