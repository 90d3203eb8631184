import type { CompiledWorkflow, EventRecipient, EventRun, WorkflowGraph } from "../../records/eventRun.ts";
import { fullName } from "../../records/user.ts";

/** In the order of their tiles. */
const STAT_LABELS = new Map([
  ["recipients_total", "Всего"],
  ["recipients_imported", "Импортировано"],
  ["recipients_invited", "Приглашено"],
  ["recipients_registered", "Пойдут"],
  ["recipients_declined", "Отказались"],
  ["recipients_waitlisted", "Лист ожидания"],
  ["attended", "Посетили"],
  ["feedback_requested", "Запрошены отзывы"],
  ["feedback_received", "Отзывы"],
  ["invite_delivered", "Доставлено"],
  ["invite_seen", "Просмотрено"],
]);

const RUN_STATUSES = new Map([
  ["draft", "черновик"],
  ["running", "запущено"],
  ["paused", "на паузе"],
  ["cancelled", "отменено"],
]);

const RECIPIENT_STATES = new Map([
  ["unresolved", "не распознан"],
  ["imported", "в списке"],
  ["invited", "приглашение отправлено"],
  ["registered", "пойдёт"],
  ["declined", "не пойдёт"],
  ["waitlisted", "в листе ожидания"],
]);

/** What "Ко мне" leaves in the place of an error. */
export const MANUAL_OVERRIDE = "manual override";

const LEGACY_STAT_KEYS = ["invited", "imported", "registered", "declined"];

export function eventStatLabel(key: string): string {
  return STAT_LABELS.get(currentStatKey(key)) ?? key.replaceAll("_", " ");
}

export function orderEventStats(stats: EventRun["stats"]): [key: string, value: number][] {
  const values = new Map<string, number>();
  for (const [given, value] of Object.entries(stats ?? {})) {
    const key = currentStatKey(given);
    values.set(key, Math.max(value, values.get(key) ?? value));
  }
  const fixed = [...STAT_LABELS.keys()];
  const rank = (key: string) => (STAT_LABELS.has(key) ? fixed.indexOf(key) : fixed.length);
  return [...values].sort(([one], [other]) => rank(one) - rank(other) || one.localeCompare(other));
}

/** A status that we have no word for is shown as it comes. */
export function organizerRunStatus(status: string | undefined, paused: boolean | undefined): string {
  const key = paused ? "paused" : status || "draft";
  return RUN_STATUSES.get(key) ?? key;
}

export function recipientStatusLine({ state = "", channel, resolution_error: error }: EventRecipient): string {
  const parts = [
    RECIPIENT_STATES.get(state) ?? state,
    channel === "velmo" ? "Велмо" : channel,
    error === MANUAL_OVERRIDE ? "привязан вручную" : error,
  ];
  return parts.filter(Boolean).join(" · ");
}

export function isUnresolvedOrganizerRecipient({ state, resolution_status }: EventRecipient): boolean {
  return state === "unresolved" || resolution_status === "unresolved" || resolution_status === "validation_failed";
}

export function recipientName(recipient: EventRecipient, otherwise = ""): string {
  return fullName(recipient) || recipient.phone_masked || otherwise || "Участник";
}

export function workflowOfStoredGraph(graph: WorkflowGraph): CompiledWorkflow | null {
  if (!graph.nodes?.length) return null;
  return { graph, dsl: {}, validation: graph.validation, accepted: !graph.validation?.errors?.length };
}

/** What has to be done before the run may start. */
export function reasonsAgainstStart(
  run: EventRun | null,
  workflow: CompiledWorkflow | null,
  recipients: readonly EventRecipient[],
): string[] {
  const errors = workflow?.validation?.errors?.length ?? 0;
  const unresolved = recipients.filter(isUnresolvedOrganizerRecipient).length;
  const hasRecipients = recipients.length || run?.stats?.recipients_total || run?.stats?.recipients_imported;
  return [
    !workflow?.accepted && "Соберите workflow без ошибок",
    errors > 0 && `Исправьте ошибки workflow: ${errors}`,
    !hasRecipients && "Загрузите участников",
    unresolved > 0 && `Разберите нераспознанных участников: ${unresolved}`,
  ].filter((reason) => reason !== false);
}

function currentStatKey(key: string): string {
  return LEGACY_STAT_KEYS.includes(key) ? `recipients_${key}` : key;
}
