import type { FormEvent, ReactNode } from "react";
import { classNames } from "../../look/classNames.ts";
import { Button, TextButton } from "../../look/controls/Button.tsx";
import { SelectField, TextField } from "../../look/controls/Field.tsx";
import { Switch } from "../../look/controls/Choice.tsx";
import { ClockGlyph, LightningGlyph } from "../../look/icons/glyphs.ts";
import { askToConfirm } from "../../look/overlays/questions.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import type { Conference, ConferenceJoinPolicy } from "../../records/conference.ts";
import { useApp } from "../../runtime/context.ts";
import { loginSignal } from "../../session/login.ts";
import { isValidTimeZone } from "../schedule/meetingTimeRules.ts";
import type { Entry } from "../../calls/state/interruption.ts";
import { InviteesCard } from "./InviteesCard.tsx";
import { MeetingCard } from "./MeetingCard.tsx";
import type { PlannerSetup } from "./PlannerSetup.ts";
import { type Planner, usePlanner } from "./usePlanner.ts";
import "../meetingParts.css";
import "./planner.css";

interface ConferencePlannerFormProps {
  setup: PlannerSetup;
  organizer: string;
  organizerPhoto?: string;
  /** Stands above the fields. `cancel` is absent while the form may not be left. */
  header?: (cancel: (() => void) | undefined) => ReactNode;
  /** Also after the page has been left. `entry` began with the press. */
  onSaved: (conference: Conference, entry: Entry) => void;
  onCancel: () => void;
  /** For a plan that somebody else may have changed meanwhile. What was typed is forgotten once there is a newer one. */
  onReload?: (forget: () => void) => void;
}

export function ConferencePlannerForm({
  setup,
  organizer,
  organizerPhoto,
  header,
  onSaved,
  onCancel,
  onReload,
}: ConferencePlannerFormProps) {
  const app = useApp();
  const planner = usePlanner(setup, onSaved);
  const { busy, error, isUnconfirmed, canLeave, reading } = planner;

  function submit(event: FormEvent) {
    event.preventDefault();
    void planner.submitConferencePlan();
  }

  async function reload() {
    const agreed = await askToConfirm({
      title: "Загрузить актуальные данные?",
      text: "Несохранённые изменения черновика будут заменены.",
      confirmLabel: "Загрузить",
      signal: loginSignal(app),
    });
    if (agreed) onReload?.(planner.forget);
  }

  function cancel() {
    planner.forget();
    onCancel();
  }

  return (
    <form
      className={classNames("planner", !header && "planner-inside")}
      aria-label={setup.edited ? "Изменить запланированную конференцию" : "Создать конференцию"}
      noValidate
      onSubmit={submit}
    >
      {header?.(canLeave ? cancel : undefined)}
      <div className="plannerBody scrolls">
        <fieldset className="plannerGrid" disabled={busy || isUnconfirmed}>
          <MeetingCard planner={planner} />
          <InviteesCard planner={planner} organizer={organizer} organizerPhoto={organizerPhoto} />
          {reading.offers.access && <AccessCard planner={planner} />}
        </fieldset>
      </div>
      <footer className="plannerFooter">
        {error && (
          <Banner
            variant="danger"
            action={
              onReload && (
                <TextButton disabled={busy} onClick={() => void reload()}>
                  Обновить данные
                </TextButton>
              )
            }
          >
            {error}
          </Banner>
        )}
        <StartHint planner={planner} />
        {planner.unsavedMark}
        <Button variant="quiet" disabled={!canLeave} onClick={cancel}>
          Отмена
        </Button>
        <Button variant="primary" type="submit" busy={busy} disabled={!canSubmit(planner)}>
          {submitLabel(planner)}
        </Button>
      </footer>
    </form>
  );
}

function AccessCard({ planner: { fields, change } }: { planner: Planner }) {
  return (
    <section className="card meetingCard">
      <h3>Вход и запись</h3>
      <SelectField
        label="Вход для гостей"
        value={fields.guestEntry}
        onChange={(event) => change({ guestEntry: event.target.value as ConferenceJoinPolicy })}
      >
        <option value="approval_required">По подтверждению</option>
        <option value="open_to_everyone">По ссылке без подтверждения</option>
      </SelectField>
      <Switch
        label="Защитить вход паролем"
        checked={fields.hasPassword}
        onChange={(hasPassword) => change({ hasPassword })}
      />
      {fields.hasPassword && (
        <TextField
          label="Пароль"
          type="password"
          required
          autoComplete="new-password"
          value={fields.password}
          onChange={(event) => change({ password: event.target.value })}
        />
      )}
      <Switch
        label="Автоматически начинать запись"
        checked={fields.autoStartRecording}
        onChange={(autoStartRecording) => change({ autoStartRecording })}
      />
    </section>
  );
}

function StartHint({ planner: { setup, fields, reading } }: { planner: Planner }) {
  const { startsNow, offers } = reading;
  const startsByItself = !startsNow && fields.autoStart && offers.capabilities.auto_start_enabled;
  const Icon = startsNow ? LightningGlyph : ClockGlyph;
  return (
    <p>
      <Icon size="small" />
      {setup.chat && startsNow
        ? "Звонок начнётся в этом чате"
        : startsByItself
          ? "Начнётся автоматически по расписанию"
          : "Звонок запустит организатор"}
    </p>
  );
}

function canSubmit({ fields, reading, isUnconfirmed, isStuck }: Planner): boolean {
  if (isUnconfirmed) return !isStuck;
  const hasStart = reading.startsNow || reading.candidates.length > 0;
  return fields.title.trim() !== "" && isValidTimeZone(reading.timeZone) && hasStart;
}

function submitLabel({ busy, isUnconfirmed, isStuck, setup, reading, fields, inviteeText }: Planner): string {
  if (busy) return "Сохраняем…";
  if (isUnconfirmed) return isStuck ? "Создание не подтверждено" : "Повторить сохранение";
  if (setup.chat && reading.startsNow) return "Начать конференцию";
  if (setup.edited) return setup.edited.planning ? "Сохранить и уведомить" : "Сохранить";
  const invites = reading.invites && (fields.users.length > 0 || fields.emails.length > 0 || inviteeText.trim() !== "");
  return invites ? "Создать и пригласить" : "Создать конференцию";
}
