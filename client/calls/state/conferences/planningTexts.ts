import { ApiRequestError } from "../../../core/requests/ApiRequestError.ts";

export interface PlannedConferenceNotification {
  title: string;
  body: string;
  /** A repeated event replaces the notification that it has already shown. */
  tag: string;
  action: { sessionType: "conference"; sessionId: string };
}

const ERROR_TEXTS: Readonly<Record<string, string>> = {
  conference_plan_conflict: "Конференция уже изменилась. Обновите данные и проверьте изменения перед сохранением.",
  conference_email_unavailable: "Отправка email сейчас недоступна. Черновик сохранён — попробуйте позже.",
  conference_planning_unavailable: "Планирование временно недоступно. Черновик сохранён.",
  conference_plan_invalid: "Проверьте дату, часовой пояс и список участников.",
  conference_plan_rate_limited: "Слишком много запросов. Подождите немного и повторите.",
  rate_limited: "Слишком много запросов. Подождите немного и повторите.",
  forbidden: "Нет доступа к изменению конференции или приглашению выбранного участника.",
};

const NEWS_TITLES: Readonly<Record<string, string>> = {
  "conference.planned.invited": "Приглашение на встречу",
  "conference.planned.cancelled": "Встреча отменена",
};

export function planningErrorText(error: unknown): string {
  const known = error instanceof ApiRequestError ? ERROR_TEXTS[error.code] : undefined;
  return known ?? "Не удалось подтвердить сохранение. Повторите запрос — дубликат конференции не будет создан.";
}

export function plannedConferenceNotification(
  eventType: string,
  { conference_id, title, revision }: { conference_id: string; title?: string; revision?: number },
): PlannedConferenceNotification {
  return {
    title: NEWS_TITLES[eventType] ?? "Встреча изменена",
    body: title ?? "",
    tag: `conference-plan:${conference_id}:${revision}`,
    action: { sessionType: "conference", sessionId: conference_id },
  };
}
