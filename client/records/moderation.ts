export type ReportReason =
  | "harassment"
  | "hate"
  | "sexual_content"
  | "child_safety"
  | "violence_or_threats"
  | "spam_or_fraud"
  | "illegal_content"
  | "privacy_or_personal_data"
  | "unsafe_ai_output"
  | "other";

export type ReportStatus = "open" | "in_review" | "resolved" | "dismissed";

export type ModerationAction = "claim" | "dismiss" | "resolve" | "remove_message" | "suspend_user";

export interface ModerationReport {
  id: string;
  status: ReportStatus;
  reason: ReportReason;
  target_is_ai?: boolean;
  target_user_id?: string;
  target_message_id?: string;
  reporter_user_id?: string;
  details?: string;
  evidence?: unknown;
  created_at: string;
}

export interface UserBlock {
  user: { user_id: string; display_name?: string; phone_last4?: string };
  created_at: string;
}
