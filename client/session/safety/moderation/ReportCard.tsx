import { formatDateTime } from "../../../core/dates/shortDateRules.ts";
import { Button, type ButtonProps } from "../../../look/controls/Button.tsx";
import { AlertGlyph, ChevronRightGlyph, ClockGlyph } from "../../../look/icons/glyphs.ts";
import { Chip } from "../../../look/status/Chip.tsx";
import type { ModerationReport, ReportStatus } from "../../../records/moderation.ts";
import { useApp } from "../../../runtime/context.ts";
import { reportReasonLabels } from "../reportReasons.ts";
import { actionsFor, moderationReportUrgency, type QueueAction, shortenOpaqueId } from "./queueRules.ts";

const ACTIONS: Record<QueueAction, ButtonProps> = {
  claim: { children: "Взять" },
  dismiss: { children: "Отклонить", variant: "quiet" },
  resolve: { children: "Закрыть", variant: "quiet" },
  remove_message: { children: "Удалить сообщение", variant: "danger" },
  suspend_user: { children: "Приостановить", variant: "danger" },
  restore_user: { children: "Восстановить", variant: "quiet" },
};

const STATUS_LABELS: Record<ReportStatus, string> = {
  open: "Открыта",
  in_review: "В работе",
  resolved: "Решена",
  dismissed: "Отклонена",
};

export function ReportCard({ report, now, running }: { report: ModerationReport; now: number; running: boolean }) {
  const { moderation } = useApp().do;
  const urgency = moderationReportUrgency(report, now);
  const { reason, status, created_at, details } = report;
  return (
    <article className="card reportCard" data-urgency={urgency}>
      <header>
        <h2>{reportReasonLabels[reason] ?? reason}</h2>
        {urgency === "critical" && (
          <Chip variant="danger" icon={AlertGlyph}>
            Критическая
          </Chip>
        )}
        {urgency === "overdue" && (
          <Chip variant="warning" icon={ClockGlyph}>
            Просроченная
          </Chip>
        )}
        <Chip variant={report.target_is_ai ? "info" : undefined}>{report.target_is_ai ? "AI" : "Пользователь"}</Chip>
        <Chip variant={status === "in_review" ? "accent" : undefined}>{STATUS_LABELS[status] ?? status}</Chip>
        <time dateTime={created_at}>{formatDateTime(created_at, { dateStyle: "medium", timeStyle: "short" })}</time>
      </header>
      <p className="reportParties">
        Заявитель: <code>{shortenOpaqueId(report.reporter_user_id)}</code> · Цель:{" "}
        <code>{shortenOpaqueId(report.target_user_id || report.target_message_id)}</code> · <code>{reason}</code>
      </p>
      {details && (
        <p className="reportWords" dir="auto">
          {details}
        </p>
      )}
      <details>
        <summary>
          <ChevronRightGlyph size="tiny" />
          Зафиксированные доказательства
        </summary>
        <pre>{JSON.stringify(report.evidence ?? null, null, 2)}</pre>
      </details>
      <footer>
        {actionsFor(report).map((action) => (
          <Button
            key={action}
            size="small"
            disabled={running}
            onClick={() => void moderation.actOnReport(report, action)}
            {...ACTIONS[action]}
          />
        ))}
      </footer>
    </article>
  );
}
