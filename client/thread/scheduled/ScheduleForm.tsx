import type { FormEvent } from "react";
import { composerState, composerText } from "../../conversations/drafts/composerState.ts";
import { markdownPlainText } from "../../core/messageText/plainTextRules.ts";
import { classNames } from "../../look/classNames.ts";
import { Button } from "../../look/controls/Button.tsx";
import { SelectField, TextField } from "../../look/controls/Field.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import type { ScheduleFrequency } from "../../records/scheduledMessage.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { schedulePlanner } from "./plannerState.ts";
import { useEditedScheduleId } from "./useEditedScheduleId.ts";
import { localTimeZone } from "../../session/availability/zonedTimeRules.ts";
import { saveScheduledMessage, scheduleBlockReason } from "./schedulePlanner.ts";
import { FREQUENCY_LABELS, scheduleTimeLabel } from "./scheduleTexts.ts";

/** The text is the composer's: here it is only shown. */
export function ScheduleForm() {
  const app = useApp();
  const planner = app.slice(schedulePlanner);
  const { sendAt, frequency, isChanging } = useSlice(schedulePlanner, (all) => all);
  const editingId = useEditedScheduleId();
  const text = useSlice(composerState, () => composerText(app).body.trim());
  const isReply = useSlice(composerState, (draft) => draft.composerReplyTarget !== null);
  const blockReason = useSlice(composerState, () => scheduleBlockReason(app));

  function save(event: FormEvent) {
    event.preventDefault();
    void saveScheduledMessage(app);
  }

  function writeAnew() {
    app.do.drafts.setDraftsAside();
    app.do.drafts.focusComposer();
  }

  return (
    <form className="scheduleForm" onSubmit={save}>
      <h3>{editingId ? "Редактировать расписание" : "Запланировать сообщение"}</h3>
      <div className={classNames("scheduleCard", !text && "scheduleCard-blank")}>
        <p className="scheduleText">
          {text ? markdownPlainText(text) : "Введите сообщение в стандартном поле ввода, и оно появится здесь."}
        </p>
      </div>
      <TextField
        label="Когда отправить"
        type="datetime-local"
        max="9999-12-31T23:59"
        value={sendAt}
        onChange={(event) => planner.set({ sendAt: event.target.value })}
      />
      <SelectField
        label="Повтор"
        value={frequency}
        onChange={(event) => planner.set({ frequency: event.target.value as ScheduleFrequency })}
      >
        {Array.from(FREQUENCY_LABELS, ([value, label]) => (
          <option key={value} value={value}>
            {label}
          </option>
        ))}
      </SelectField>
      {blockReason && <Banner variant="warning">{blockReason}</Banner>}
      {!blockReason && isReply && <Banner variant="warning">Сообщение уйдёт само по себе, а не как ответ.</Banner>}
      {!blockReason && sendAt && (
        <p className="scheduleSummary">
          <small>{editingId ? "Обновим расписание" : "Отправим автоматически"}</small>
          <strong>{scheduleTimeLabel(sendAt, frequency)}</strong>
          <small>Часовой пояс: {localTimeZone()}</small>
        </p>
      )}
      <footer>
        {editingId && (
          <Button variant="quiet" disabled={isChanging} onClick={writeAnew}>
            Новое сообщение
          </Button>
        )}
        <Button type="submit" variant="primary" busy={isChanging} disabled={Boolean(blockReason) || !text || !sendAt}>
          {editingId ? "Сохранить" : "Запланировать"}
        </Button>
      </footer>
    </form>
  );
}
