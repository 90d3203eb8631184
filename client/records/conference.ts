import type { CallEndpoint, CallMember } from "./call.ts";
import type { ConferencePlanning } from "./conferencePlan.ts";
import type { ConferenceAttendance } from "./conferenceSession.ts";
import type { ConversationSummary } from "./conversation.ts";
import type { RoomParticipant } from "../../shared/rooms/roomRecords.ts";

export type ConferenceStatus = "planned" | "ongoing" | "ending" | "finished" | "cancelled";
export type ConferenceJoinPolicy = "approval_required" | "open_to_everyone";
export type ConferenceJoinState = "approved" | "pending_approval" | "rejected";

export interface ConferenceParticipant extends CallMember {
  role?: string;
  approval_status?: string;
  participant_type?: string;
  is_space_member?: boolean;
}

/** Somebody who waits to be let in. */
export type ConferenceJoinRequest = Pick<CallMember, "user_id" | "display_name" | "phone_hint" | "avatar_url">;

export interface ConferenceRecording {
  id: string;
  status: string;
  can_control_recording?: boolean;
  started_at?: string;
  transcript_status?: string;
  transcript_reason_code?: string;
  transcript_error_message?: string;
  transcript_retry_eligible?: boolean;
  transcript_message_id?: string;
  summary_status?: string;
  /** The message that holds the recap. */
  chat_message_id?: string;
}

/** One record for all sessions of a conference, with the current session inline. */
export interface Conference {
  id: string;
  title?: string;
  description?: string;
  status: ConferenceStatus;
  created_by?: string;
  creator?: { display_name?: string; first_name?: string; last_name?: string };
  space_id?: string;
  space_title?: string;
  space_avatar_url?: string;
  chat_conversation_id?: string;
  chat_conversation?: ConversationSummary;
  chat_unread_count?: number;
  /** The permanent conference of a chat. */
  reusable?: boolean;
  /** The user may manage it, but not enter. */
  management_only?: boolean;
  planning?: ConferencePlanning;

  join_policy?: ConferenceJoinPolicy;
  password_required?: boolean;
  join_link_token?: string;

  active_session_id?: string;
  active_session_started_by?: string;
  active_room_name?: string;
  media_backend?: string;
  planned_start_at?: string;
  planned_duration_minutes?: number;
  started_at?: string;
  finished_at?: string;
  participants?: ConferenceParticipant[];
  endpoints?: CallEndpoint[];
  room_participants?: RoomParticipant[];
  pending_join_requests?: ConferenceJoinRequest[];
  attendance?: ConferenceAttendance;
  auto_start_recording?: boolean;
  recording?: ConferenceRecording;
  recording_status?: string;

  /** This user's key to the media room. */
  join_token?: string;
  current_user_join_state?: ConferenceJoinState;
  /** Anything but "ringing" means that the invitation is settled. */
  current_user_invitation_state?: string;
  current_user_invitation_generation?: number;
  current_user_invitation_revision?: number;
  current_user_invitation_deadline?: string;

  can_end_call?: boolean;
  can_manage_admission?: boolean;
  can_manage_settings?: boolean;
  can_manage_rooms?: boolean;
  can_control_recording?: boolean;
  invitation_controls?: boolean;
  whiteboard_enabled?: boolean;
  remote_control_enabled?: boolean;
}
