import { composerContent } from "../../conversations/drafts/composerState.ts";
import { writableConversationId } from "../../conversations/drafts/draftBinding.ts";
import { markdownPlainText } from "../../core/messageText/plainTextRules.ts";
import { TextButton } from "../../look/controls/Button.tsx";
import { ClockGlyph } from "../../look/icons/glyphs.ts";
import { askToConfirm } from "../../look/overlays/questions.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import { RetryBanner } from "../../look/status/RetryBanner.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import type { ScheduledMessage } from "../../records/scheduledMessage.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { loginSignal } from "../../session/login.ts";
import {
  cancelScheduledMessage,
  loadScheduledMessages,
  schedulePlanner,
  startScheduleEdit,
} from "./schedulePlanner.ts";
import { scheduledMessageLabel } from "./scheduleTexts.ts";

export function ScheduleQueue({ onEditStarted }: { onEditStarted(): void }) {
  const app = useApp();
  const { queue, isChanging, loadError, error, editingId, conversationId } = useSlice(schedulePlanner, (all) => all);

  async function edit(scheduled: ScheduledMessage) {
    const typed = app.resource(composerContent).snapshot.body.trim();
    const losesText = typed !== "" && !queue?.some(({ body }) => body === typed);
    if (losesText && !(await mayReplaceDraft(loginSignal(app)))) return;
    // A notification may have opened another chat behind the question.
    if (conversationId !== writableConversationId(app)) return;
    startScheduleEdit(app, scheduled);
    onEditStarted();
    app.do.drafts.focusComposer();
    app.do.status.setNotice("Измените текст и снова откройте «Запланированные сообщения», чтобы сохранить.");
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
      {queue?.length === 0 && (
        <EmptyState
          icon={ClockGlyph}
          title="Пока ничего не запланировано"
          text="Введите текст в основном поле ввода, выберите время справа и создайте первую отложенную отправку."
        />
      )}
      {Boolean(queue?.length) && (
        <ul className="scrolls">
          {queue?.map((scheduled) => (
            <li key={scheduled.id} aria-current={scheduled.id === editingId}>
              <strong>{scheduled.creator?.display_name || scheduled.creator?.first_name || "Пользователь"}</strong>
              <p className="scheduleText">{markdownPlainText(scheduled.body)}</p>
              <small>{scheduledMessageLabel(scheduled)}</small>
              <div>
                <TextButton disabled={isChanging} onClick={() => void edit(scheduled)}>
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

function mayReplaceDraft(signal: AbortSignal): Promise<boolean> {
  return askToConfirm({
    title: "Заменить черновик?",
    text: "Текст запланированного сообщения займёт место того, что вы написали в поле ввода.",
    confirmLabel: "Заменить",
    danger: true,
    signal,
  });
}
