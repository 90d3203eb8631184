import { repeats, weekdayOf } from "../schedule/recurrenceRules.ts";
import { SelectField, TextField } from "../../look/controls/Field.tsx";
import type { ConferenceRecurrence, RecurrenceFrequency } from "../../records/conferencePlan.ts";

interface ConferenceRecurrenceFieldsProps {
  value: ConferenceRecurrence;
  /** The local date of the first meeting. */
  firstDate: string;
  onChange: (value: ConferenceRecurrence) => void;
}

type End = "never" | "until" | "count";

const FREQUENCIES: readonly [RecurrenceFrequency, string][] = [
  ["none", "Не повторять"],
  ["daily", "Каждый день"],
  ["workdays", "По будням · пн–пт"],
  ["weekly", "По дням недели"],
];
const WEEKDAYS = ["Понедельник", "Вторник", "Среда", "Четверг", "Пятница", "Суббота", "Воскресенье"];
const SHORT_WEEKDAYS = ["Пн", "Вт", "Ср", "Чт", "Пт", "Сб", "Вс"];

export function ConferenceRecurrenceFields({ value, firstDate, onChange }: ConferenceRecurrenceFieldsProps) {
  const { frequency, interval = 1, weekdays = [], until, count } = value;
  // Empty while its parts are typed: on the way from one date to another there may be no such day.
  const end: End = typeof until === "string" ? "until" : count === undefined ? "never" : "count";

  function changeFrequency(next: RecurrenceFrequency) {
    const day = next === "weekly" && firstDate ? { weekdays: [weekdayOf(firstDate)] } : undefined;
    onChange({ frequency: next, interval: 1, ...day });
  }

  function toggleDay(day: number) {
    const others = weekdays.filter((each) => each !== day);
    const next = others.length < weekdays.length ? others : [...others, day].toSorted((one, other) => one - other);
    onChange({ ...value, weekdays: next });
  }

  function changeEnd(next: End) {
    onChange({
      ...value,
      until: next === "until" ? firstDate : undefined,
      count: next === "count" ? 10 : undefined,
    });
  }

  return (
    <>
      <div className="fieldRow plannerGroup">
        <SelectField
          label="Повторение"
          value={frequency}
          onChange={(event) => changeFrequency(event.target.value as RecurrenceFrequency)}
        >
          {FREQUENCIES.map(([each, label]) => (
            <option key={each} value={each}>
              {label}
            </option>
          ))}
        </SelectField>
        {(frequency === "daily" || frequency === "weekly") && (
          <NumberField
            label={`Интервал, ${frequency === "daily" ? "дней" : "недель"}`}
            max={99}
            value={interval}
            onChange={(next) => onChange({ ...value, interval: next })}
          />
        )}
      </div>
      {frequency === "weekly" && (
        <div className="dayPicker" role="group" aria-label="Дни недели">
          {SHORT_WEEKDAYS.map((label, index) => (
            <button
              key={label}
              type="button"
              title={WEEKDAYS[index]}
              aria-pressed={weekdays.includes(index + 1)}
              onClick={() => toggleDay(index + 1)}
            >
              {label}
            </button>
          ))}
        </div>
      )}
      {repeats(value) && (
        <>
          <div className="fieldRow">
            <SelectField label="Завершение" value={end} onChange={(event) => changeEnd(event.target.value as End)}>
              <option value="never">Без окончания</option>
              <option value="until">До даты включительно</option>
              <option value="count">После числа встреч</option>
            </SelectField>
            {end === "until" && (
              <TextField
                label="Последняя дата"
                type="date"
                required
                min={firstDate}
                max="9999-12-31"
                value={until}
                onChange={(event) => onChange({ ...value, until: event.target.value })}
              />
            )}
            {end === "count" && (
              <NumberField
                label="Количество встреч"
                max={10_000}
                value={count ?? 10}
                onChange={(next) => onChange({ ...value, count: next })}
              />
            )}
          </div>
          <p>В списке звонков появится только ближайшая встреча. В календаре — все встречи по расписанию.</p>
        </>
      )}
    </>
  );
}

/** An emptied field is not a number, which the rules refuse. */
function NumberField({
  label,
  max,
  value,
  onChange,
}: {
  label: string;
  max: number;
  value: number;
  onChange: (value: number) => void;
}) {
  return (
    <TextField
      label={label}
      type="number"
      inputMode="numeric"
      required
      min={1}
      max={max}
      value={Number.isNaN(value) ? "" : value}
      onChange={(event) => onChange(event.target.valueAsNumber)}
    />
  );
}
