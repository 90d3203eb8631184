import type { CallActivity, PeerStatus } from "../../records/status.ts";

// The payloads of the `user.*` events, each with the flag of its frame.

interface UserEvent {
  user_id: string;
  status_revision?: number;
  replayed?: boolean;
}

export interface StatusEvent
  extends UserEvent, Pick<PeerStatus, "kind" | "message" | "starts_at" | "expires_at" | "time_zone"> {
  away_effective_at?: string;
}

export interface PresenceEvent
  extends
    UserEvent,
    Pick<
      PeerStatus,
      "online" | "last_seen_at" | "presence_valid_until" | "presence_generation" | "presence_revision"
    > {}

export interface CallActivityEvent extends UserEvent {
  call_activity?: CallActivity;
}
