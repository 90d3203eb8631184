export type AvailabilityKind = "available" | "away" | "vacation";

export interface AvailabilityStatus {
  kind: AvailabilityKind;
  message?: string;
  starts_at?: string;
  /** For a vacation: local midnight of the day of return. */
  expires_at?: string;
  time_zone?: string;
  /** Absent counts as 0. A lower revision never replaces a higher one. */
  revision?: number;
  user_id?: string;
}

export interface CallActivity {
  kind: "on_call" | "none";
  revision: number;
  observed_at?: string;
  valid_until?: string;
}

/** Another user's availability, presence and call activity. Each part holds only until its deadline. */
export interface PeerStatus extends Omit<AvailabilityStatus, "revision"> {
  user_id: string;
  status_revision?: number;
  visibility_valid_until?: string;
  online?: boolean;
  last_seen_at?: string;
  presence_valid_until?: string;
  presence_generation?: string;
  presence_revision?: number;
  call_activity?: CallActivity;
}

export interface OwnStatusReply {
  status?: AvailabilityStatus;
  server_time?: string;
  call_activity?: CallActivity;
  editor_enabled?: boolean;
}

/** A user who was asked for and is missing here is not visible to the caller. */
export interface PeerStatusBatch {
  server_time: string;
  statuses?: PeerStatus[];
}
