import type { JsonRecord } from "./json.ts";
import type { RoomParticipant } from "../../shared/rooms/roomRecords.ts";

export type CallKind = "audio" | "video";
export type CallStatus = "ringing" | "active" | "ended" | "missed" | "declined" | "cancelled";
export type CallDeviceState = "ringing" | "can_join" | "joined" | "left";
export type CallParticipantState = "ringing" | "joined" | "left" | "declined" | "missed";

/** What participants of calls and conferences, and their devices, have in common. */
export interface CallMember {
  user_id: string;
  display_name?: string;
  phone_hint?: string;
  avatar_url?: string;
  avatar_version?: number | string;
  joined_at?: string;
  left_at?: string;
  video_enabled?: boolean;
  microphone_muted?: boolean;
  camera_muted?: boolean;
}

export interface CallParticipant extends CallMember {
  call_id?: string;
  state: CallParticipantState;
  /** Rises when the same user is invited again. Absent counts as 1. */
  invitation_generation?: number;
}

/** One device of a participant. */
export interface CallEndpoint extends CallMember {
  call_id?: string;
  device_id: string;
  platform?: string;
  livekit_identity?: string;
  endpoint_label?: string;
  state: CallParticipantState;
  publishing_audio?: boolean;
  publishing_video?: boolean;
  is_current_device?: boolean;
}

export interface Call {
  id: string;
  origin_conversation_id?: string;
  room_id?: string;
  room_name?: string;
  transport?: string;
  media_backend?: string;
  max_participants?: number;
  kind: CallKind;
  status: CallStatus;
  created_by: string;
  initiated_by_current_device?: boolean;
  created_at?: string;
  answered_at?: string;
  ended_at?: string;
  /** This device's key to the media room. */
  join_token?: string;
  current_device_state?: CallDeviceState;
  participants: CallParticipant[];
  endpoints?: CallEndpoint[];
  room_participants?: RoomParticipant[];
  /** A conference that was joined only to show a screen: no microphone, no camera. */
  presentation_only?: boolean;
  /** Of a conference. */
  is_recorded?: boolean;
}

export interface CallHistoryEntry {
  call_id: string;
  origin_conversation_id?: string;
  kind: CallKind;
  status: CallStatus;
  title?: string;
  started_at?: string;
  answered_at?: string;
  ended_at?: string;
  participant_count?: number;
}

/** How one invitation of one user ended. */
export interface InvitationResolution {
  call_id?: string;
  conference_session_id?: string;
  recipient_user_id: string;
  invitation_generation: number;
  reason: string;
}

export interface CallConfig {
  livekit_url?: string;
  ice_servers?: { urls: string | string[]; username?: string; credential?: string }[];
  /** The policy for diagnostics and media quality. The media engine checks it. */
  reliability?: JsonRecord;
}

export function isEndedCallStatus({ status }: Pick<Call, "status">): boolean {
  return status === "ended" || status === "missed" || status === "declined" || status === "cancelled";
}
