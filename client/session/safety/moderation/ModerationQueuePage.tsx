/*
 * Draws the moderators' queue of reports, or what stands in its place while access is refused or
 * unknown. The page asks the handlers for a load and otherwise reads the queue slice, from which
 * access, reports, messages and running actions come. Some filters cause a new load;
 * `passesPageFilters` then narrows the loaded reports at each render.
 */
import { useEffect } from "react";
import { useClock } from "../../../core/dates/useClock.ts";
import { Button } from "../../../look/controls/Button.tsx";
import { ArrowLeftGlyph, LockGlyph, ShieldGlyph } from "../../../look/icons/glyphs.ts";
import { Banner } from "../../../look/status/Banner.tsx";
import { EmptyState } from "../../../look/status/EmptyState.tsx";
import { RetryBanner } from "../../../look/status/RetryBanner.tsx";
import { Spinner } from "../../../look/status/Spinner.tsx";
import { useApp, useSlice } from "../../../runtime/context.ts";
import { moderationQueue } from "./moderationQueue.ts";
import { QueueFilterBar } from "./QueueFilterBar.tsx";
import { passesPageFilters } from "./queueRules.ts";
import { ReportCard } from "./ReportCard.tsx";
import "./ModerationQueuePage.css";

/**
 * The time goes into the filters and the cards, so a tick each minute lets them move on without a
 * new load.
 */
const URGENCY_TICK_MS = 60_000;

export function ModerationQueuePage({ onExit }: { onExit: () => void }) {
  const { moderation } = useApp().do;
  const { isOperator, filters, error, notice } = useSlice(moderationQueue, (queue) => queue);
  const { status, reason, targetIsAI } = filters;
  // Loads on mounting and when one of these three filters changes; the urgency and the start date
  // cause no request. `void` keeps the promise from React, which would take a returned value for a
  // cleanup function.
  useEffect(() => void moderation.loadModerationQueue(), [moderation, status, reason, targetIsAI]);

  const errorLine = error && (
    <RetryBanner retryLabel="Обновить" onRetry={() => void moderation.loadModerationQueue()}>
      {error}
    </RetryBanner>
  );

  // Only false means refused. Any other falsy value means that the answer is still awaited, so an
  // error then offers both a retry and the way out.
  if (!isOperator) {
    return (
      <main className="moderationClosed">
        {isOperator === false ? (
          <EmptyState icon={LockGlyph} title="Нет доступа к очереди модерации." />
        ) : (
          errorLine || <p role="status">Проверяем доступ...</p>
        )}
        {(isOperator === false || error) && <Button onClick={onExit}>Вернуться</Button>}
      </main>
    );
  }
  // An error takes the place of a notice, and reports already in the slice stay on screen below
  // it.
  return (
    <main className="moderationPage scrolls">
      <header>
        <div>
          <h1>Очередь модерации</h1>
          <p>Жалобы пользователей и ответы AI</p>
        </div>
        <Button icon={ArrowLeftGlyph} onClick={onExit}>
          Вернуться в Велмо
        </Button>
      </header>
      <QueueFilterBar />
      {(errorLine || notice) && <div className="moderationNews">{errorLine || <Banner>{notice}</Banner>}</div>}
      <Reports />
    </main>
  );
}

function Reports() {
  const { reports, filters, runningReportIds, error } = useSlice(moderationQueue, (queue) => queue);
  const now = useClock(URGENCY_TICK_MS);

  // Missing reports differ from an empty list: they show the spinner, or nothing after an error,
  // since the page already shows the retry line above.
  if (!reports) return !error && <Spinner label="Загрузка" />;
  const shown = reports.filter((report) => passesPageFilters(report, filters, now));
  if (shown.length === 0) return <EmptyState icon={ShieldGlyph} title="Нет жалоб по выбранным фильтрам." />;
  return shown.map((report) => (
    <ReportCard key={report.id} report={report} now={now} running={runningReportIds.includes(report.id)} />
  ));
}
