import { useMemo, type ComponentType } from "react";
import { useConversation } from "../../../conversations/list/listViews.ts";
import { isDesktop } from "../../../core/desktop/bridge.ts";
import { conferenceDeepLink } from "../../../core/links/appLinks.ts";
import { layout } from "../../../frame/layout/layoutState.ts";
import { statusLine } from "../../../frame/status/statusLine.ts";
import type { Conference } from "../../../records/conference.ts";
import { useApp, useSlice } from "../../../runtime/context.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { currentUserId } from "../../../session/login.ts";
import type { ParticipantUpdate } from "../../engine/room/CallRoomHandle.ts";
import { conferenceTitle, recordingStatus } from "../../state/callTexts.ts";
import { attendanceStore, useConferenceAttendance } from "../../state/conferences/attendance.ts";
import { conferenceToCallRecord } from "../../state/conferences/conferenceCallRecord.ts";
import { hasConferenceChat } from "../../state/conferences/conferenceRules.ts";
import { conferences, toggleWorkspace } from "../../state/conferenceState.ts";
import { conferenceView, endResume, noteMuted } from "../../state/conferenceView.ts";
import { hideConferenceRoom } from "../../state/conferences/entrySteps.ts";
import {
  openInviteSearch,
  openConferenceSidePanel,
  showJoinRequests,
  toggleSidePanel,
  conferenceSidePanel,
} from "../../state/conferences/sidePanel.ts";
import type { RoomReport } from "../panel/ConferencePanelProps.ts";
import { CallSubtitle } from "./CallSubtitle.tsx";
import { FramedPanel } from "./FramedPanel.tsx";

declare module "../../../runtime/runtime.ts" {
  interface Feature {
    /** Stands beside the stage of a conference while `conferenceSidePanel` names a tab. Usually a `lazyView`. */
    readonly conferenceSide?: ComponentType<{ conferenceId: string }>;
  }
}

const NOBODY_TO_INVITE = [] as const;

export function ConferenceSession({ conference }: { conference: Conference }) {
  const app = useApp();
  const { id, active_session_id: sessionId = "" } = conference;
  const isPresenting = useSlice(conferenceView, (view) => view.presentationOnlySessionId === sessionId);
  const resumeMedia = useSlice(conferenceView, (view) => view.resumeMedia);
  const attendance = useConferenceAttendance(conference);
  const call = useMemo(() => conferenceToCallRecord(conference, isPresenting), [conference, isPresenting]);
  const actions = useMemo(() => conferenceActions(app, id), [app, id]);
  const panel = useConferencePanel(conference);
  const sideTab = useSlice(conferenceSidePanel, (state) => state.tab);
  const Side = app.features.find((feature) => feature.conferenceSide)?.conferenceSide;
  const side = useMemo(() => (sideTab && Side ? <Side conferenceId={id} /> : undefined), [sideTab, Side, id]);
  return (
    <FramedPanel
      {...actions}
      call={call}
      conference={panel}
      title={conferenceTitle(conference)}
      subtitle={<CallSubtitle call={call} attendance={attendance} />}
      inviteCandidates={NOBODY_TO_INVITE}
      resumeMedia={resumeMedia ?? undefined}
      whiteboardSessionId={sessionId}
      whiteboardSupported={conference.whiteboard_enabled}
      side={side}
    />
  );
}

function useConferencePanel(conference: Conference) {
  const app = useApp();
  const attendance = useConferenceAttendance(conference);
  const chatId = hasConferenceChat(conference) ? conference.chat_conversation_id : undefined;
  const unreadCount = useConversation(chatId ?? "")?.unread_count ?? (chatId ? conference.chat_unread_count : 0) ?? 0;
  const isChatOpen = useSlice(conferenceSidePanel, ({ tab }) => tab === "chat");
  const isBusy = useSlice(statusLine, (line) => line.busy);
  const isPhone = useSlice(layout, (state) => state.layoutMode === "phone");
  const isExpanded = useSlice(conferences, (state) => state.isWorkspaceExpanded);
  return useMemo(() => {
    const { id, active_session_id: sessionId = "", recording, join_link_token: linkToken } = conference;
    const { conferenceManagement } = app.do;
    const recordingState = recordingStatus(conference);
    const mayRecord = conference.can_control_recording === true || recording?.can_control_recording === true;
    const isHost = conference.can_manage_admission === true;
    return {
      attendance,
      roomCount: (conference.room_participants ?? []).filter(
        ({ state }) => state === "joined" || state === "reconnecting",
      ).length,
      pendingCount: isHost ? (conference.pending_join_requests?.length ?? 0) : 0,
      unreadCount,
      isChatOpen,
      recording: recording && { ...recording, status: recordingState ?? "" },
      recordingBusy: isBusy || recordingState === "stopping" || recordingState === "processing",
      isExpanded,
      onToggleExpanded: isPhone ? undefined : () => toggleWorkspace(app),
      ...remoteControlOf(conference, currentUserId(app)),
      appLink: !isDesktop() && linkToken ? conferenceDeepLink(linkToken) : undefined,
      onRoomReport: (report: RoomReport) => takeRoomReport(app, conference, report),
      onOpenParticipants: () => toggleSidePanel(app, "participants"),
      onShowRequests: () => showJoinRequests(app),
      onOpenChat: () => toggleSidePanel(app, "chat"),
      onOpenModeration: isHost ? () => openConferenceSidePanel(app, "moderation") : undefined,
      onInviteParticipants: conference.invitation_controls && sessionId ? () => openInviteSearch(app) : undefined,
      onInviteRoom: conference.can_manage_rooms ? () => openConferenceSidePanel(app, "participants") : undefined,
      onCopyLink: linkToken ? () => void conferenceManagement.copyConferenceLink(linkToken) : undefined,
      onToggleRecording: mayRecord ? () => void conferenceManagement.toggleConferenceRecording(id) : undefined,
      onRetryTranscription: () => void conferenceManagement.retryConferenceTranscription(id),
    };
  }, [app, conference, attendance, unreadCount, isChatOpen, isBusy, isPhone, isExpanded]);
}

/** Only among the members of the conference's space. */
function remoteControlOf({ space_id, remote_control_enabled, participants }: Conference, userId: string) {
  const isMember = participants?.some(({ user_id, is_space_member }) => user_id === userId && is_space_member) ?? false;
  return {
    remoteControlEnabled: Boolean(space_id && remote_control_enabled),
    canRequestRemoteControl: Boolean(space_id) && isMember,
  };
}

function takeRoomReport(app: AppRuntime, { active_session_id, endpoints }: Conference, report: RoomReport) {
  const { isConnected, identities, mutedByUser } = report;
  if (active_session_id) app.resource(attendanceStore).media(active_session_id, isConnected, endpoints, identities);
  noteMuted(app, mutedByUser);
}

function conferenceActions(app: AppRuntime, id: string) {
  const { conferences, conferenceManagement } = app.do;
  return {
    onAnswer: () => void conferences.joinConference(id),
    onDecline: () => void conferences.declineConference(id),
    onLeave: () => void conferences.declineConference(id),
    onClose: () => hideConferenceRoom(app, id),
    onAddParticipants: () => {},
    onUpdateParticipant: (change: ParticipantUpdate) =>
      void conferenceManagement.updateConferenceParticipant(id, change),
    onResumeMediaApplied: (key: string) => endResume(app, key),
  };
}
