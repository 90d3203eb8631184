import type { ConferencePlanning } from "./conferencePlan.ts";
import type { JsonRecord } from "./json.ts";

export interface ConferenceSessionSummary {
  id: string;
  conference_id: string;
  title?: string;
  conversation_title?: string;
  chat_conversation_id?: string;
  status: string;
  started_at?: string;
  /** Absent when nobody came. */
  first_joined_at?: string;
  ended_at?: string;
  participant_count?: number;
  invited_count?: number;
  occurrence_id?: string;
  started_by?: string;
  starter?: { display_name?: string; first_name?: string; last_name?: string };
  planning?: ConferencePlanning;
}

export interface ConferenceSessionParticipant {
  user_id: string;
  display_name?: string;
  avatar_url?: string;
  state: string;
  first_joined_at?: string;
  last_left_at?: string;
}

export interface ConferenceSessionReport {
  session: ConferenceSessionSummary;
  participants?: ConferenceSessionParticipant[];
  room_participants?: { room_id: string; name?: string; joined_at?: string }[];
  email_invitations?: string[];
}

export type AttendanceFreshness = "current" | "updating" | "unverified" | "unknown";

export interface ConferenceAttendance {
  session_id: string;
  connected_user_ids?: string[];
  freshness: AttendanceFreshness;
  observed_at?: string;
}

export type RosterStatus = "connected" | "ringing" | "absent" | "declined" | "unanswered" | "departed" | "cancelled";

export type RosterInviteMode = "ring" | "add_and_ring";

export interface RosterParticipant {
  user_id: string;
  display_name?: string;
  avatar_url?: string;
  status: RosterStatus;
  /** Zero for somebody who was never invited. */
  invitation_generation: number;
  revision: number;
  can_ring?: boolean;
  can_cancel?: boolean;
  can_add_and_ring?: boolean;
  disabled_reason?: string;
  add_disabled_reason?: string;
  retry_at?: string;
  deadline?: string;
}

export interface RosterSnapshot {
  participants?: RosterParticipant[];
  next_offset?: number;
  can_add?: boolean;
  add_disabled_reason?: string;
  connected_count?: number;
}

/** The answer to every request about the shared drawing sheet. */
export interface WhiteboardSnapshot {
  supported: boolean;
  sheet: { id: string; status: string; revision: number; marks: JsonRecord[]; allow_others: boolean } | null;
  can_create?: boolean;
  can_draw?: boolean;
  can_manage?: boolean;
  drawing_user_ids?: string[];
}
