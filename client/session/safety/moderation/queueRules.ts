import type { ModerationAction, ModerationReport, ReportReason, ReportStatus } from "../../../records/moderation.ts";

export type Urgency = "critical" | "overdue" | "normal";
export type QueueAction = ModerationAction | "restore_user";

/** The empty text means no filter. The server applies the first three, the page the other two. */
export interface QueueFilters {
  status: ReportStatus | "";
  reason: ReportReason | "";
  targetIsAI: "true" | "false" | "";
  urgency: Urgency | "";
  startDate: string;
}

const HOUR_MS = 3_600_000;

export function moderationReportUrgency({ reason, created_at }: ModerationReport, now: number): Urgency {
  const hours = (now - Date.parse(created_at)) / HOUR_MS;
  if (reason === "child_safety" && hours >= 1) return "critical";
  return hours >= 24 ? "overdue" : "normal";
}

export function passesPageFilters(
  report: ModerationReport,
  { urgency, startDate }: Pick<QueueFilters, "urgency" | "startDate">,
  now: number,
): boolean {
  if (urgency && moderationReportUrgency(report, now) !== urgency) return false;
  return !startDate || Date.parse(report.created_at) >= Date.parse(startDate);
}

export function actionsFor(report: ModerationReport): QueueAction[] {
  const actions: QueueAction[] = report.status === "open" ? ["claim", "dismiss", "resolve"] : ["dismiss", "resolve"];
  if (report.target_message_id) actions.push("remove_message");
  if (report.target_user_id && !report.target_is_ai) actions.push("suspend_user", "restore_user");
  return actions;
}

export function shortenOpaqueId(id: string | undefined): string {
  if (!id) return "не указан";
  return id.length < 9 ? id : `${id.slice(0, 4)}…${id.slice(-4)}`;
}
