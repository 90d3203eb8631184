import type { Conference, ConferenceParticipant, ConferenceRecording } from "../../../../client/records/conference.ts";
import type { ConferenceAttendance } from "../../../../client/records/conferenceSession.ts";
import { photoAddress } from "../../accounts/photos.ts";
import { personRecord } from "../../accounts/users.ts";
import { conversationRecord } from "../../chats/conversationRecord.ts";
import { findSeat } from "../../chats/membership.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";
import { timeText } from "../../timeText.ts";
import { endpointRecord, joinToken } from "../calls/callRecord.ts";
import { type CallDevice, identityOf, joinedEndpoint, joinedEndpoints, roomOf } from "../calls/storedCall.ts";
import { planningRecord } from "../conferencePlanning/planRecord.ts";
import {
  canAdmit,
  canEndConference,
  canManageConference,
  canManageRooms,
  isExternal,
  joinStateOf,
} from "./conferenceRights.ts";
import {
  chatOf,
  type ConferenceSession,
  runningSession,
  type SessionPerson,
  statusOf,
  type StoredConference,
} from "./storedConference.ts";

/**
 * The conference as one device has it. Clients lay it over the record before, so what no longer holds is named as
 * empty. Whoever has not been let in learns nothing of the meeting, and only a device in it gets a key to its room.
 */
export function conferenceRecord(messenger: Messenger, conference: StoredConference, viewer: CallDevice): Conference {
  const { user } = viewer;
  const session = runningSession(conference);
  const joinState = joinStateOf(messenger, conference, user);
  const own = session && joinedEndpoint(session, viewer);
  // News of the beginning may come after the answer that let this device in, and must not put it out again.
  const isNewcomer = joinState === "approved" && session?.endpoints.has(identityOf(viewer)) === false;
  return {
    ...invitationPage(messenger, conference),
    created_by: conference.creator.id,
    reusable: conference.reusable,
    planning: planningRecord(messenger, conference, user),
    management_only: false,
    ...chatFields(messenger, conference, user),
    ...sessionTimes(conference),
    active_session_id: session?.id ?? "",
    active_session_started_by: session?.startedBy.id ?? "",
    media_backend: "livekit",
    ...(joinState === "approved" ? meetingFields(messenger, conference, viewer) : NO_MEETING),
    join_token: own ? joinToken(messenger, session, own) : isNewcomer ? undefined : "",
    current_user_join_state: joinState,
    ...invitationFields(session?.people.get(user.id)),
    ...rights(messenger, conference, user),
  };
}

/** What a guest may know of a meeting before signing in. */
export function invitationPage({ organisation }: Messenger, conference: StoredConference): Conference {
  const space = organisation.spaces.get(conference.spaceId ?? "");
  return {
    id: conference.id,
    title: conference.title,
    description: conference.description,
    status: statusOf(conference),
    creator: personRecord(conference.creator),
    space_id: space?.id,
    space_title: space?.title,
    space_avatar_url: space && photoAddress("spaces", space),
    planned_start_at: timeText(conference.plannedStartAt) ?? "",
    planned_duration_minutes: conference.plannedMinutes,
    join_policy: conference.joinPolicy,
    password_required: conference.password !== undefined,
    join_link_token: conference.joinLinkToken,
  };
}

export function attendanceRecord(session: ConferenceSession): ConferenceAttendance {
  return {
    session_id: session.id,
    connected_user_ids: [...new Set(joinedEndpoints(session).map(({ user }) => user.id))],
    freshness: "current",
    observed_at: timeText(Date.now()),
  };
}

const NO_MEETING: Partial<Conference> = {
  active_room_name: "",
  participants: [],
  endpoints: [],
  pending_join_requests: [],
  room_participants: [],
  recording: { id: "", status: "" },
  recording_status: "",
};

function meetingFields(messenger: Messenger, conference: StoredConference, viewer: CallDevice): Partial<Conference> {
  const session = runningSession(conference);
  const recording = recordingRecord(messenger, conference, viewer.user);
  const waiting = [...(session?.people.values() ?? [])].filter(({ admission }) => admission === "pending_approval");
  return {
    ...NO_MEETING,
    participants: participants(messenger, conference, session),
    ...(session && {
      active_room_name: roomOf(session),
      endpoints: [...session.endpoints.values()].map((each) => endpointRecord(session, each, viewer)),
      attendance: attendanceRecord(session),
      room_participants: session.rooms?.filter(({ state }) => state !== "stopped") ?? [],
    }),
    ...(canAdmit(messenger, conference, viewer.user) && {
      pending_join_requests: waiting.map(({ user }) => personRecord(user)),
    }),
    ...(recording && { recording, recording_status: recording.status }),
  };
}

function chatFields(messenger: Messenger, conference: StoredConference, user: User): Partial<Conference> {
  const seat = findSeat(messenger.organisation, conference.chatId ?? "", user.id);
  const chat = seat && conversationRecord(messenger.organisation, seat);
  return {
    chat_conversation_id: chat?.id ?? "",
    chat_conversation: chat,
    chat_unread_count: chat?.unread_count ?? 0,
  };
}

/** Those of the last session stay, because clients tell by them which of two records is newer. */
function sessionTimes({ sessions }: StoredConference): Partial<Conference> {
  const last = sessions.at(-1);
  return { started_at: timeText(last?.startedAt) ?? "", finished_at: timeText(last?.endedAt) ?? "" };
}

function recordingRecord(
  messenger: Messenger,
  conference: StoredConference,
  user: User,
): ConferenceRecording | undefined {
  const recording = conference.sessions.at(-1)?.recording;
  return (
    recording && {
      ...recording.outcome,
      id: recording.id,
      status: recording.status,
      started_at: timeText(recording.startedAt),
      can_control_recording: canEndConference(messenger, conference, user),
    }
  );
}

function invitationFields(person: SessionPerson | undefined): Partial<Conference> {
  const invitation = person?.invitation;
  return {
    current_user_invitation_state: invitation?.state ?? "",
    current_user_invitation_generation: invitation?.generation ?? 1,
    current_user_invitation_revision: invitation?.revision ?? 0,
    current_user_invitation_deadline: timeText(invitation?.deadline) ?? "",
  };
}

function rights(messenger: Messenger, conference: StoredConference, user: User): Partial<Conference> {
  const ends = canEndConference(messenger, conference, user);
  const admits = canAdmit(messenger, conference, user);
  return {
    auto_start_recording: conference.autoStartRecording,
    can_end_call: ends,
    can_control_recording: ends,
    can_manage_settings: canManageConference(messenger, conference, user),
    can_manage_admission: admits,
    can_manage_rooms: canManageRooms(messenger, conference, user),
    invitation_controls: admits,
    whiteboard_enabled: true,
    remote_control_enabled: conference.spaceId !== undefined,
  };
}

/** The people of its chat, and whoever else came. A channel's readers are not awaited. */
function participants(
  messenger: Messenger,
  conference: StoredConference,
  session: ConferenceSession | undefined,
): ConferenceParticipant[] {
  const chat = chatOf(messenger, conference);
  const members = chat?.type === "group" ? [...chat.members.values()] : [];
  const awaited = members.filter(({ user }) => !user.isVirtual).map(({ user }): SessionPerson => ({ user }));
  const people = new Map([...awaited.map((person) => [person.user.id, person] as const), ...(session?.people ?? [])]);
  const host = conference.reusable && session ? session.startedBy : conference.creator;
  return [...people.values()].map(({ user, joinedAt, leftAt, admission }) => {
    const devices = session ? joinedEndpoints(session).filter((endpoint) => endpoint.user === user) : [];
    const { user_id, display_name, phone_hint, avatar_url, avatar_version } = personRecord(user);
    const external = isExternal(messenger, conference, user);
    const hasVideo = devices.some(({ videoEnabled }) => videoEnabled);
    return {
      user_id,
      display_name,
      phone_hint,
      avatar_url,
      avatar_version,
      role: user === host ? "host" : "participant",
      approval_status: admission === "pending_approval" ? "pending" : (admission ?? "approved"),
      participant_type: external ? "external" : "space_member",
      is_space_member: !external,
      joined_at: timeText(joinedAt) ?? "",
      left_at: timeText(leftAt) ?? "",
      video_enabled: hasVideo,
      camera_muted: !hasVideo,
      microphone_muted: devices.every(({ microphoneMuted }) => microphoneMuted),
    };
  });
}
