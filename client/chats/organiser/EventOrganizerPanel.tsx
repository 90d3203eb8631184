import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { startPeriodicTask } from "../../core/scheduling/periodicTask.ts";
import type { TextEdit } from "../../frame/forms/joinTexts.ts";
import { SharedText } from "../../frame/forms/SharedText.tsx";
import { useTyped } from "../../frame/forms/useTyped.ts";
import type { DetailsPanel } from "../../frame/navigation/navigationState.ts";
import { TextButton } from "../../look/controls/Button.tsx";
import { FieldError } from "../../look/controls/Field.tsx";
import { SparkleGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { Chip } from "../../look/status/Chip.tsx";
import { useApp } from "../../runtime/context.ts";
import { EditPane } from "../details/EditPane.tsx";
import { EventRunDesk } from "./EventRunDesk.ts";
import { organizerRunStatus, reasonsAgainstStart } from "./eventRunRules.ts";
import { GraphSection } from "./GraphSection.tsx";
import { ActionButton, type DeskProps, OrganiserSection } from "./OrganiserSection.tsx";
import { ProgressSection } from "./ProgressSection.tsx";
import { RecipientsSection } from "./RecipientsSection.tsx";
import "./EventOrganizerPanel.css";

/** No event tells of a run's progress, or of what a colleague changes. */
const FOLLOW_MS = 3000;

export function EventOrganizerPanel({ panel }: { panel: DetailsPanel<"event-organizer"> }) {
  const app = useApp();
  const [desk] = useState(() => new EventRunDesk(app, panel));
  const state = useStore(desk.store);

  useEffect(() => void desk.open(), [desk]);
  useEffect(() => {
    const following = startPeriodicTask(() => desk.follow(), FOLLOW_MS, { immediate: false });
    return () => following.stop();
  }, [desk]);

  function close() {
    if (panel.openedByRunId) void app.do.organiser.dismissRun(panel.openedByRunId);
    app.do.navigation.closeDetailsPanel();
  }

  return (
    <EditPane
      title="Организатор мероприятия"
      subtitle="Workflow из заметок, список участников и запуск рассылки."
      onBack={close}
    >
      <div className="detailsColumn organiser">
        <RunHead desk={desk} state={state} />
        <NotesSections desk={desk} state={state} />
        <RecipientsSection desk={desk} state={state} />
        <GraphSection workflow={state.workflow} />
        <ProgressSection desk={desk} state={state} />
      </div>
    </EditPane>
  );
}

/** Its first part stays in view, so that a failure is seen from wherever its button was. */
function RunHead({ desk, state }: DeskProps) {
  const { run, workflow, recipients, loading, error } = state;
  const reasons = run ? reasonsAgainstStart(run, workflow, recipients) : [];
  const isRunning = run?.status === "running";
  const status = organizerRunStatus(run?.status, run?.paused);
  return (
    <>
      <div className="organiserHead">
        <Chip role="status" variant={run?.paused ? "warning" : isRunning ? "accent" : undefined}>
          {loading ? "загрузка" : status}
        </Chip>
        <ActionButton state={state} action="compile" busyLabel="Сборка..." onClick={() => void desk.compile()}>
          Собрать
        </ActionButton>
        <ActionButton
          state={state}
          action="start"
          busyLabel="Старт..."
          variant="primary"
          disabled={isRunning || reasons.length > 0}
          onClick={() => void desk.start()}
        >
          Запустить
        </ActionButton>
        {error && (
          <Banner variant="danger" action={!run && <TextButton onClick={() => void desk.open()}>Повторить</TextButton>}>
            {error}
          </Banner>
        )}
        {!run && !loading && !error && (
          <Banner action={<TextButton onClick={() => void desk.open()}>Создать новое</TextButton>}>
            Мероприятие удалено.
          </Banner>
        )}
      </div>
      {reasons.length > 0 && (
        <div className="organiserReasons">
          {reasons.map((reason) => (
            <FieldError key={reason}>{reason}</FieldError>
          ))}
        </div>
      )}
    </>
  );
}

function NotesSections({ desk, state }: DeskProps) {
  const { run, busyAction } = state;
  const { typed, type, unsavedMark } = useTyped<{ notes: TextEdit; instructions: string }>(desk.form);
  const { notes, instructions = "" } = typed;
  return (
    <>
      <OrganiserSection
        title="Workflow в заметках"
        actions={
          <>
            {notes && unsavedMark}
            <ActionButton state={state} action="save" busyLabel="Сохраняем..." onClick={() => void desk.saveNotes()}>
              Сохранить
            </ActionButton>
          </>
        }
      >
        <SharedText
          aria-label="Заметки"
          rows={7}
          disabled={!run || busyAction === "patch"}
          stored={run?.current_notes ?? ""}
          edit={notes}
          onEdit={(edit) => type({ notes: edit })}
        />
      </OrganiserSection>
      <OrganiserSection
        title="Правка через ИИ"
        actions={
          <ActionButton
            state={state}
            action="patch"
            busyLabel="Применяем..."
            icon={SparkleGlyph}
            disabled={!instructions.trim()}
            onClick={() => void desk.applyInstructions(instructions)}
          >
            Применить
          </ActionButton>
        }
      >
        <textarea
          className="input"
          aria-label="Что изменить в заметках"
          placeholder="Название: DemoConf"
          rows={3}
          readOnly={busyAction === "patch"}
          value={instructions}
          onChange={({ target }) => type({ instructions: target.value })}
        />
      </OrganiserSection>
    </>
  );
}
