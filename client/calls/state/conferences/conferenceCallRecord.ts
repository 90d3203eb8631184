import type { Call, CallDeviceState, CallParticipantState, CallStatus } from "../../../records/call.ts";
import type { Conference, ConferenceJoinState, ConferenceParticipant } from "../../../records/conference.ts";
import { recordingStatus } from "../callTexts.ts";

const DEVICE_STATES: Record<ConferenceJoinState, CallDeviceState> = {
  approved: "can_join",
  pending_approval: "ringing",
  rejected: "left",
};

/** The call panel and its media engine know one kind of record. */
export function conferenceToCallRecord(conference: Conference, presentationOnly = false): Call {
  const { id, status, endpoints = [], current_user_join_state: joinState } = conference;
  const isHere = endpoints.some(({ is_current_device, state }) => is_current_device && state === "joined");
  return {
    id,
    origin_conversation_id: conference.chat_conversation_id,
    room_id: conference.active_room_name || id,
    room_name: conference.active_room_name || conference.title,
    transport: "livekit-sfu",
    media_backend: conference.media_backend || "livekit",
    max_participants: 100,
    kind: "video",
    status: callStatus(conference),
    created_by: conference.created_by ?? "",
    created_at: (status === "ongoing" && conference.started_at) || conference.planned_start_at,
    answered_at: conference.started_at || conference.planned_start_at,
    ended_at: conference.finished_at,
    join_token: conference.join_token,
    current_device_state: isHere ? "joined" : joinState ? DEVICE_STATES[joinState] : "left",
    presentation_only: presentationOnly,
    is_recorded: recordingStatus(conference) === "recording",
    participants: (conference.participants ?? []).map((person) => ({
      ...person,
      call_id: id,
      state: participantState(person),
    })),
    endpoints: endpoints.map((endpoint) => ({
      ...endpoint,
      call_id: id,
      state: endpoint.state === "joined" ? "joined" : "left",
    })),
    room_participants: conference.room_participants,
  };
}

function callStatus({ status }: Conference): CallStatus {
  if (status === "ongoing") return "active";
  return status === "planned" ? "ringing" : "ended";
}

function participantState({ joined_at, left_at, approval_status }: ConferenceParticipant): CallParticipantState {
  if (joined_at && !left_at) return "joined";
  return approval_status === "pending" ? "ringing" : "left";
}
