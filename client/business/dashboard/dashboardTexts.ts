import { countOf } from "../../look/plural.ts";
import type { DashboardPeriod, ServiceQueueAnalytics } from "../../records/clientService.ts";

export type QueueFigures = NonNullable<ServiceQueueAnalytics["queues"]>[number];

export const dashboardPeriodOptions: readonly { readonly value: DashboardPeriod; readonly label: string }[] = [
  { value: "today", label: "Сегодня" },
  { value: "7d", label: "7 дней" },
  { value: "current_month", label: "Текущий месяц" },
  { value: "previous_month", label: "Предыдущий месяц" },
  { value: "30d", label: "30 дней" },
];

const dayAndMonth = new Intl.DateTimeFormat("ru-RU", { day: "2-digit", month: "2-digit", timeZone: "UTC" });

export function formatWaitDuration(seconds: number | undefined): string {
  if (!seconds || seconds < 0) return "—";
  const minutes = Math.round(seconds / 60);
  if (minutes < 60) return `${minutes} мин`;
  const rest = minutes % 60;
  return `${Math.floor(minutes / 60)} ч${rest ? ` ${rest} мин` : ""}`;
}

export function queueSlaCellText({ sla_breached_conversations, sla_at_risk_conversations }: QueueFigures): string {
  if (sla_breached_conversations > 0) return `${sla_breached_conversations} наруш.`;
  return sla_at_risk_conversations > 0 ? countOf(sla_at_risk_conversations, ["риск", "риска", "рисков"]) : "OK";
}

/** The day of "2026-03-05", which is the same in every time zone. Any other text stays. */
export function formatTrendDayLabel(label: string): string {
  const time = /^\d{4}-\d{2}-\d{2}$/.test(label) ? Date.parse(label) : NaN;
  return Number.isNaN(time) ? label : dayAndMonth.format(time);
}
