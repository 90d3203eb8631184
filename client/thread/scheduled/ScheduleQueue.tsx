import { markdownPlainText } from "../../core/messageText/plainTextRules.ts";
import { TextButton } from "../../look/controls/Button.tsx";
import { ClockGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { RetryBanner } from "../../look/status/RetryBanner.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import type { ScheduledMessage } from "../../records/scheduledMessage.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { useEditedScheduleId } from "./useEditedScheduleId.ts";
import { schedulePlanner } from "./plannerState.ts";
import { cancelScheduledMessage, loadScheduledMessages, startScheduleEdit } from "./schedulePlanner.ts";
import { scheduledMessageLabel } from "./scheduleTexts.ts";

export function ScheduleQueue({ onEditStarted }: { onEditStarted(): void }) {
  const app = useApp();
  const { queue, isChanging, loadError, error } = useSlice(schedulePlanner, (all) => all);
  const editedId = useEditedScheduleId();

  function edit(scheduled: ScheduledMessage) {
    startScheduleEdit(app, scheduled);
    onEditStarted();
    app.do.drafts.focusComposer();
  }

  return (
    <section className="scheduleQueue">
      <header>
        <h3>Очередь</h3>
        <p>{queue?.length ? "Ближайшие отправки для этого чата" : "Сообщения появятся здесь после планирования"}</p>
      </header>
      {error && <Banner variant="danger">{error}</Banner>}
      {loadError && <RetryBanner onRetry={() => void loadScheduledMessages(app)}>{loadError}</RetryBanner>}
      {!queue && !loadError && <p role="status">Загрузка…</p>}
      {queue?.length === 0 && !loadError && (
        <EmptyState
          icon={ClockGlyph}
          title="Пока ничего не запланировано"
          text="Введите текст в основном поле ввода, выберите время справа и создайте первую отложенную отправку."
        />
      )}
      {Boolean(queue?.length) && (
        <ul className="scrolls">
          {queue?.map((scheduled) => (
            <li key={scheduled.id} aria-current={scheduled.id === editedId}>
              <strong>{scheduled.creator?.display_name || scheduled.creator?.first_name || "Пользователь"}</strong>
              <p className="scheduleText">{markdownPlainText(scheduled.body)}</p>
              <small>{scheduledMessageLabel(scheduled)}</small>
              <div>
                <TextButton disabled={isChanging} onClick={() => edit(scheduled)}>
                  Изменить
                </TextButton>
                <TextButton
                  className="scheduleCancel"
                  disabled={isChanging}
                  onClick={() => void cancelScheduledMessage(app, scheduled.id)}
                >
                  Отменить
                </TextButton>
              </div>
            </li>
          ))}
        </ul>
      )}
    </section>
  );
}
