import { localTimeZone } from "../../session/availability/zonedTimeRules.ts";
import { formatLongDateTime } from "../list/sessionTexts.ts";
import { weekdayOf } from "../schedule/recurrenceRules.ts";
import { Field, TextField } from "../../look/controls/Field.tsx";
import type { Planner } from "./usePlanner.ts";

const USUAL_MINUTES = [30, 45, 60, 90, 120];
const OFFERED_ZONES = [
  "Europe/Moscow",
  "Europe/Berlin",
  "Asia/Yekaterinburg",
  "Asia/Novosibirsk",
  "Asia/Vladivostok",
  "UTC",
];

// Where the clocks pass a time twice, another date, time or zone starts again from the first.

export function DateFields({ planner: { fields, change } }: { planner: Planner }) {
  function moveTo(date: string) {
    const { recurrence } = fields;
    // A series with one weekday moves along: it has to meet on its first date.
    const follows = date && recurrence.frequency === "weekly" && recurrence.weekdays?.length === 1;
    change({ date, fold: 0, recurrence: follows ? { ...recurrence, weekdays: [weekdayOf(date)] } : recurrence });
  }

  return (
    <>
      <TextField
        label="Дата"
        type="date"
        required
        max="9999-12-31"
        value={fields.date}
        onChange={(event) => moveTo(event.target.value)}
      />
      <TextField
        label="Время"
        type="time"
        required
        value={fields.time}
        onChange={(event) => change({ time: event.target.value, fold: 0 })}
      />
    </>
  );
}

export function DurationField({ planner: { fields, change } }: { planner: Planner }) {
  return (
    <Field label="Длительность, мин">
      {(control) => (
        <>
          <input
            {...control}
            type="number"
            inputMode="numeric"
            required
            min={1}
            max={1440}
            list={`${control.id}-usual`}
            value={fields.minutes}
            onChange={(event) => change({ minutes: event.target.value })}
          />
          <Suggestions id={`${control.id}-usual`} values={USUAL_MINUTES} />
        </>
      )}
    </Field>
  );
}

export function ZoneField({ planner: { fields, change, reading } }: { planner: Planner }) {
  // Until its last digit is typed, the year is one of antiquity.
  const isImpossible = fields.date >= "1000" && fields.time && reading.candidates.length === 0;
  // A plan keeps its zone, and whoever moves it may sit in another one: by their clock, this time is another instant.
  const start = reading.candidates[fields.fold];
  const isElsewhere = start && Date.parse(start) !== Date.parse(reading.localStart);
  return (
    <Field
      label="Часовой пояс"
      hint={isElsewhere && `По вашему времени: ${formatLongDateTime(start)}`}
      error={isImpossible && "Проверьте часовой пояс и время. Во время перевода часов некоторые значения недоступны."}
    >
      {(control) => (
        <>
          <input
            {...control}
            autoComplete="off"
            spellCheck={false}
            list={`${control.id}-zones`}
            value={fields.timeZone}
            onChange={(event) => change({ timeZone: event.target.value, fold: 0 })}
          />
          <Suggestions id={`${control.id}-zones`} values={new Set([localTimeZone(), ...OFFERED_ZONES])} />
        </>
      )}
    </Field>
  );
}

function Suggestions({ id, values }: { id: string; values: Iterable<string | number> }) {
  return (
    <datalist id={id}>
      {[...values].map((value) => (
        <option key={value} value={value} />
      ))}
    </datalist>
  );
}
