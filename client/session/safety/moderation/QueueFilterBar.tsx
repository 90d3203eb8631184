/*
 * Draws the filters of the moderation queue, the selects from a table and the date as a field of
 * its own. A choice is written to the queue slice and requests nothing itself; the page that reads
 * the slice reacts to it.
 */
import { SelectField, TextField } from "../../../look/controls/Field.tsx";
import { useApp, useSlice } from "../../../runtime/context.ts";
import { moderationQueue } from "./moderationQueue.ts";
import type { QueueFilters } from "./queueRules.ts";

/**
 * Builds one entry type for each filter and joins them into a union, so the entry named "status"
 * can list only values of that filter. A single wide type would let a reason slip in among the
 * statuses.
 */
type Select = {
  [Name in keyof QueueFilters]: { name: Name; label: string; choices: Partial<Record<QueueFilters[Name], string>> };
}[keyof QueueFilters];

/**
 * Options appear in the order written here, since `Object.entries` keeps the insertion order of
 * such keys. The keys `true` and `false` are the strings "true" and "false", as an option's value
 * must be.
 */
const SELECTS: Select[] = [
  {
    name: "status",
    label: "Статус",
    choices: {
      "": "Все статусы",
      open: "Открытые",
      in_review: "В работе",
      resolved: "Решённые",
      dismissed: "Отклонённые",
    },
  },
  {
    name: "reason",
    label: "Причина",
    choices: {
      "": "Все причины",
      child_safety: "Безопасность детей",
      harassment: "Травля",
      hate: "Ненависть",
      spam_or_fraud: "Спам/мошенничество",
      unsafe_ai_output: "Ответ AI",
      other: "Другое",
    },
  },
  {
    name: "urgency",
    label: "Срочность",
    choices: { "": "Любая срочность", critical: "Критическая", overdue: "Просроченная", normal: "Обычная" },
  },
  { name: "targetIsAI", label: "На кого", choices: { "": "Люди и AI", true: "Только AI", false: "Только люди" } },
];

export function QueueFilterBar() {
  const queue = useApp().slice(moderationQueue);
  const filters = useSlice(moderationQueue, (state) => state.filters);
  // The computed key hides from TypeScript whether `value` suits `name`. The pair is right because
  // both come from the same entry of `SELECTS`, or from the date field. The notice is cleared in
  // the same update, as it spoke of the list before the change.
  const choose = (name: keyof QueueFilters, value: string) =>
    queue.set({ filters: { ...filters, [name]: value }, notice: "" });
  return (
    <section className="moderationFilters" aria-label="Фильтры">
      {SELECTS.map(({ name, label, choices }) => (
        <SelectField
          key={name}
          label={label}
          value={filters[name]}
          onChange={(event) => choose(name, event.target.value)}
        >
          {Object.entries(choices).map(([value, text]) => (
            <option key={value} value={value}>
              {text}
            </option>
          ))}
        </SelectField>
      ))}
      <TextField
        type="date"
        label="Начиная с даты"
        value={filters.startDate}
        onChange={(event) => choose("startDate", event.target.value)}
      />
    </section>
  );
}
