import { clockDigits } from "../../core/dates/shortDateRules.ts";
import type { MeetingRecap } from "../../records/recap.ts";

export const NO_SUMMARY_TEXT = "Сводка недоступна. Исходная расшифровка сохранена.";

const DATE_ONLY = /^\d{4}-\d{2}-\d{2}$/;

/** "14 мая 2026 г.", with the time when there is one. What is no date stays as it is. */
export function formatRecapDate(value: string): string {
  const instant = Date.parse(value);
  if (Number.isNaN(instant)) return value;
  const format = DATE_ONLY.test(value)
    ? new Intl.DateTimeFormat("ru", { dateStyle: "long", timeZone: "UTC" })
    : new Intl.DateTimeFormat("ru", { dateStyle: "long", timeStyle: "short" });
  return format.format(instant);
}

/** The minutes grow past an hour: "74:05". */
export function formatMinutesSeconds(seconds: number): string {
  const whole = Math.max(Math.floor(seconds), 0);
  return clockDigits(Math.floor(whole / 60), whole % 60);
}

/** What the reader should know of the gaps in the summary, or an empty text. */
export function recapCompletenessNotice({ recap, turns }: MeetingRecap): string {
  if (recap.incomplete) {
    return "В сводке могут отсутствовать отдельные пункты или ссылки на расшифровку. Полный текст сохранён.";
  }
  const known = new Set(turns.map(({ id }) => id));
  const hasGap = recap.topics.some(({ items }) =>
    items.some(({ turn_ids }) => turn_ids.length === 0 || turn_ids.some((id) => !known.has(id))),
  );
  if (!recap.sources_incomplete && !hasGap) return "";
  return "Некоторые ссылки на расшифровку недоступны. Полный текст сохранён.";
}
