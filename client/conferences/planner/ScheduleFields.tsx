import { Switch } from "../../look/controls/Choice.tsx";
import { SelectField } from "../../look/controls/Field.tsx";
import { ConferenceRecurrenceFields } from "./ConferenceRecurrenceFields.tsx";
import type { Planner } from "./usePlanner.ts";

/** How a meeting repeats, and whether it begins by itself. */
export function ScheduleFields({ planner: { fields, change, reading } }: { planner: Planner }) {
  const { candidates, offers } = reading;
  return (
    <>
      {candidates.length > 1 && (
        <SelectField
          label="Это время встречается дважды"
          value={fields.fold}
          onChange={(event) => change({ fold: event.target.value === "1" ? 1 : 0 })}
        >
          {candidates.map((instant, fold) => (
            <option key={instant} value={fold}>
              {fold === 0 ? "Первое" : "Второе"} — {instant.slice(11, 16)} UTC
            </option>
          ))}
        </SelectField>
      )}
      {offers.capabilities.recurrence_enabled && (
        <ConferenceRecurrenceFields
          value={fields.recurrence}
          firstDate={fields.date}
          onChange={(recurrence) => change({ recurrence })}
        />
      )}
      {offers.capabilities.auto_start_enabled && (
        <Switch
          label="Автоматически начать и вызвать участников"
          hint="В назначенное время. Гости по email получат приглашение, без звонка."
          checked={fields.autoStart}
          onChange={(autoStart) => change({ autoStart })}
        />
      )}
    </>
  );
}
