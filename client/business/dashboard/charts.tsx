import type { ReactNode } from "react";
import { classNames } from "../../look/classNames.ts";
import type { ServiceQueueAnalytics } from "../../records/clientService.ts";
import { formatTrendDayLabel, type QueueFigures } from "./dashboardTexts.ts";

type TrendPoint = NonNullable<ServiceQueueAnalytics["volume_trend"]>[number];

const MOST_DAYS = 14;
const MOST_QUEUES = 6;

export function ServiceKpiCard({ title, hint, children }: { title: string; hint?: string; children: ReactNode }) {
  return (
    <div className="card keyFigure">
      <dt>{title}</dt>
      <dd className="keyValue">{children}</dd>
      {hint && <dd>{hint}</dd>}
    </div>
  );
}

/** The latest days, measured against the highest of all. */
export function ServiceTrendChart({ points }: { points: readonly TrendPoint[] }) {
  const max = Math.max(1, ...points.flatMap((point) => [point.new, point.resolved]));
  const height = (count: number) => ({ height: share(count, max, 4) });
  return (
    <div className="columnChart" role="img" aria-label="Новые и решенные обращения">
      {points.slice(-MOST_DAYS).map((point) => (
        <span key={point.label}>
          <i className="series-first" style={height(point.new)} title={`Новые: ${point.new}`} />
          <i className="series-second" style={height(point.resolved)} title={`Решенные: ${point.resolved}`} />
          <small>{formatTrendDayLabel(point.label)}</small>
        </span>
      ))}
    </div>
  );
}

/** Chats without terms count in the total, and have no bar. */
export function ServiceSlaHealthBars({ health }: { health: ServiceQueueAnalytics["sla_health"] }) {
  const { ok, at_risk, breached, none } = health;
  const total = Math.max(1, ok + at_risk + breached + none);
  return (
    <>
      <ServiceDashboardBar label="OK" value={ok} total={total} />
      <ServiceDashboardBar label="Риск" value={at_risk} total={total} tone="warning" />
      <ServiceDashboardBar label="Нарушен" value={breached} total={total} tone="danger" />
    </>
  );
}

export function ServiceQueueBars({ queues }: { queues: readonly QueueFigures[] }) {
  const max = Math.max(1, ...queues.map(({ open_conversations }) => open_conversations));
  if (queues.length === 0) return <p className="fieldHint">Нет очередей.</p>;
  return queues
    .slice(0, MOST_QUEUES)
    .map((queue) => (
      <ServiceDashboardBar
        key={queue.queue_folder_id}
        label={queue.queue_title}
        value={queue.open_conversations}
        total={max}
      />
    ));
}

interface BarProps {
  label: string;
  value: number;
  total: number;
  tone?: "warning" | "danger";
}

function ServiceDashboardBar({ label, value, total, tone }: BarProps) {
  return (
    <div className={classNames("meter", tone && `meter-${tone}`)}>
      <span title={label}>{label}</span>
      <b>{value}</b>
      <span className="progress">
        <i style={{ width: share(value, total, 2) }} />
      </span>
    </div>
  );
}

/** What is there shows, be it ever so little. */
function share(count: number, of: number, leastPercent: number): string {
  return count > 0 ? `${Math.max(leastPercent, (count / of) * 100)}%` : "0";
}
