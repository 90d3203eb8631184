export type RecurrenceFrequency = "none" | "daily" | "workdays" | "weekly";

export interface ConferenceRecurrence {
  frequency: RecurrenceFrequency;
  interval?: number;
  /** Monday is 1. */
  weekdays?: number[];
  /** The last local date. At most one of `until` and `count` is set. */
  until?: string;
  count?: number;
  /** Which of the two instants is meant when the clocks go back. Only in requests. */
  fold?: 0 | 1;
}

export type ConferenceOccurrenceStatus =
  | "scheduled"
  | "ringing"
  | "ongoing"
  | "completed"
  | "not_held"
  | "not_started"
  | "not_launched"
  | "cancelled";

/** One meeting of a plan. */
export interface ConferenceOccurrence {
  id: string;
  conference_id: string;
  series_id?: string;
  segment_id?: string;
  title?: string;
  description?: string;
  time_zone?: string;
  planned_start_at: string;
  planned_end_at?: string;
  status: ConferenceOccurrenceStatus;
  reason?: string;
  ended_at?: string;
  recurrence?: ConferenceRecurrence;
  auto_start?: boolean;
  revision?: number;
  session_id?: string;
  first_joined_at?: string;
}

interface PlanSchedule {
  /** Absent in plans from before series existed. */
  schedule_version?: number;
  time_zone?: string;
  recurrence?: ConferenceRecurrence;
  auto_start?: boolean;
  start_immediately?: boolean;
}

export interface ConferencePlanning extends PlanSchedule {
  revision: number;
  in_chat?: boolean;
  invited?: boolean;
  can_manage_series?: boolean;
  next_occurrence?: ConferenceOccurrence;
  current_occurrence?: ConferenceOccurrence;
}

/** An edit names the `revision` that it starts from; a new plan brings an `idempotency_key`. */
export interface ConferencePlanRequest extends PlanSchedule {
  local_start?: string;
  user_ids: string[];
  emails: string[];
  revision?: number;
  idempotency_key?: string;
}

export interface PlanningCapabilities {
  enabled: boolean;
  immediate_enabled?: boolean;
  schedule_version?: number;
  recurrence_enabled?: boolean;
  auto_start_enabled?: boolean;
  email_enabled?: boolean;
  email_unavailable_reason?: string;
  max_invitees?: number;
}

/** To a user or to an e-mail address. */
export interface ConferenceInvitation {
  id: string;
  user_id?: string;
  email?: string;
  display_name?: string;
  avatar_url?: string;
  status: "active" | "revoked" | "removed";
  delivery_status?: "queued" | "failed" | "sent";
}
