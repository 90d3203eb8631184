import type { ServiceState } from "./conversation.ts";

export interface ServiceQueueSettings {
  enabled?: boolean;
  show_assigned_to_others?: boolean;
  resolved_archive_folder_id?: string;
  default_responsible_user_id?: string;
  routing_policy?: string;
  sla_first_response_minutes?: number;
  sla_resolution_minutes?: number;
  autoclose_inactivity_minutes?: number;
  default_priority?: string;
  team_member_ids?: string[];
  skills?: string[];
  business_hours?: Record<string, string>;
  public_enabled?: boolean;
  public_title?: string;
  public_description?: string;
  public_chat_enabled?: boolean;
  public_call_enabled?: boolean;
  public_sort_order?: number;
  public_webchat_bridge_id?: string;
}

/** A queue is a folder of the space, and goes by the folder's id. */
export interface ClientServiceQueue extends ServiceQueueSettings {
  space_folder_id: string;
}

/** One ticket inside a service chat. */
export interface ClientServiceRequest {
  id: string;
  title?: string;
  /** Anything but "resolved" is active. */
  status: string;
  priority?: "low" | "normal" | "high" | "urgent";
  category?: string;
  external_case_provider?: string;
  external_case_id?: string;
  external_case_key?: string;
  external_case_url?: string;
}

export interface ServiceChatUpdate {
  state?: ServiceState;
  request?: ClientServiceRequest;
}

export interface PublicServiceEntry {
  space_folder_id: string;
  title: string;
  description?: string;
  chat_enabled?: boolean;
  guest_chat_available?: boolean;
  call_enabled?: boolean;
}

export interface PublicServiceProfile {
  space_id: string;
  title: string;
  description?: string;
  avatar_url?: string;
  avatar_version?: number | string;
  entries?: PublicServiceEntry[];
}

export type DashboardPeriod = "today" | "7d" | "30d" | "current_month" | "previous_month";

interface SlaCounts {
  sla_at_risk_conversations: number;
  sla_breached_conversations: number;
}

interface Backlog extends SlaCounts {
  open_conversations: number;
  unassigned_conversations: number;
  oldest_waiting_seconds: number;
}

interface Throughput {
  resolved_requests: number;
  median_first_response_seconds: number;
}

export interface ServiceQueueAnalytics {
  live: Backlog & { oldest_waiting_queue_title?: string };
  period_metrics: Throughput & { new_requests: number };
  queues?: (Backlog & Throughput & { queue_folder_id: string; queue_title: string })[];
  volume_trend?: { label: string; new: number; resolved: number }[];
  sla_health: { ok: number; at_risk: number; breached: number; none: number };
  attention?: {
    conversation_id: string;
    conversation_title: string;
    queue_title: string;
    waiting_seconds: number;
    responsible_name?: string;
    reason: string;
  }[];
  agents?: (SlaCounts &
    Throughput & { responsible_user_id?: string; responsible_name?: string; open_assigned_conversations: number })[];
}
