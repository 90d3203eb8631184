import { Checkbox } from "../../../look/controls/Choice.tsx";
import { FieldError, SelectField, TextField } from "../../../look/controls/Field.tsx";
import { chooseByKey } from "../../../look/controls/options.ts";
import { Segments } from "../../../look/controls/Segments.tsx";
import { CheckGlyph } from "../../../look/icons/glyphs.ts";
import { StatusMark } from "../StatusMark.tsx";
import { availabilityKindOptions, awayReturnPresets, MAX_MESSAGE_LENGTH, type AwayPreset } from "./statusForm.ts";
import type { StatusEditor } from "./useStatusEditor.ts";

const OFFERED_ZONES = ["UTC", "Europe/Moscow", "Europe/London", "America/New_York", "Asia/Tokyo"];

export function UserStatusEditor({ id, editor }: { id: string; editor: StatusEditor }) {
  const { draft, review, busy, change } = editor;
  return (
    <form
      id={id}
      className="statusForm"
      noValidate
      onSubmit={(event) => {
        event.preventDefault();
        void editor.save();
      }}
    >
      <KindChoice editor={editor} />
      {draft.kind === "away" && (
        <div className="field">
          <span className="fieldLabel">Вернуться через</span>
          <Segments<AwayPreset | "">
            label="Вернуться через"
            options={awayReturnPresets.map(({ value, label }) => ({ value, label, disabled: busy }))}
            value={review.preset ?? ""}
            onChange={(preset) => change({ preset: preset || null })}
          />
        </div>
      )}
      {draft.kind === "vacation" && (
        <TextField
          type="date"
          label="Вернусь"
          hint="Статус завершится в начале этого дня. Максимум — один месяц."
          error={review.errors.returnDate}
          min={review.earliestReturnDate}
          max={review.latestReturnDate}
          readOnly={busy}
          value={draft.returnDate}
          onChange={(event) => change({ returnDate: event.target.value })}
        />
      )}
      {draft.kind !== "available" && <ZoneChoice editor={editor} />}
      <TextField
        label={
          <>
            Текст статуса <small>необязательно</small>
          </>
        }
        placeholder="Например, отвечу после обеда"
        dir="auto"
        autoComplete="off"
        hint={`${review.messageLength}/${MAX_MESSAGE_LENGTH}`}
        error={review.errors.message}
        readOnly={busy}
        value={draft.message}
        onChange={(event) => change({ message: event.target.value })}
      />
      <p className="statusNote">Статус виден в личных чатах. Уведомления продолжат приходить.</p>
    </form>
  );
}

function KindChoice({ editor: { draft, busy, change } }: { editor: StatusEditor }) {
  return (
    <div className="field">
      <span className="fieldLabel">Доступность</span>
      <div className="statusKinds" role="radiogroup" aria-label="Статус доступности" onKeyDown={chooseByKey}>
        {availabilityKindOptions.map(({ value: kind, title, description }) => {
          const chosen = kind === draft.kind;
          return (
            <button
              key={kind}
              type="button"
              role="radio"
              aria-checked={chosen}
              tabIndex={chosen ? 0 : -1}
              data-autofocus={chosen || undefined}
              disabled={busy}
              onClick={() => change({ kind })}
            >
              <StatusMark status={{ kind }} />
              <strong>{title}</strong> <small>{description}</small>
              {chosen && <CheckGlyph size="small" />}
            </button>
          );
        })}
      </div>
    </div>
  );
}

function ZoneChoice({ editor: { draft, review, busy, deviceZone, change } }: { editor: StatusEditor }) {
  if (deviceZone) return <p className="statusNote">Часовой пояс: {draft.zone}</p>;
  return (
    <div>
      <SelectField
        label="Часовой пояс"
        disabled={busy}
        value={draft.zone}
        onChange={(event) => change({ zone: event.target.value, zoneConfirmed: false })}
      >
        {[...new Set([...OFFERED_ZONES, draft.zone])].map((zone) => (
          <option key={zone}>{zone}</option>
        ))}
      </SelectField>
      <Checkbox
        label={`Подтверждаю часовой пояс ${draft.zone}`}
        disabled={busy}
        checked={draft.zoneConfirmed}
        onChange={(zoneConfirmed) => change({ zoneConfirmed })}
      />
      {review.errors.zone && <FieldError>{review.errors.zone}</FieldError>}
    </div>
  );
}
