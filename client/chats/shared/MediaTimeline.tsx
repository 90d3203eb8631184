import { Fragment, useEffect, useMemo, useRef } from "react";
import { TextButton } from "../../look/controls/Button.tsx";
import type { GalleryDay } from "./galleryLines.ts";

export interface OlderMedia {
  hasMore: boolean;
  loading: boolean;
  onLoadMore(): void;
}

interface MediaTimelineProps extends OlderMedia {
  days: readonly GalleryDay[];
  current: number;
  onJump(day: number): void;
}

/** Stays beside the gallery: its months, and a slider over its days. */
export function MediaTimeline({ days, current, onJump, hasMore, loading, onLoadMore }: MediaTimelineProps) {
  const list = useRef<HTMLDivElement>(null);
  const months = useMemo(
    () => days.flatMap(({ month }, firstDay) => (month === days[firstDay - 1]?.month ? [] : { month, firstDay })),
    [days],
  );
  const today = days[current];
  const currentMonth = today?.month;

  // Not by `scrollIntoView`, which would move the page as well.
  useEffect(() => {
    const chosen = currentMonth && list.current?.querySelector<HTMLElement>("[aria-current]");
    if (chosen) list.current?.scrollTo({ top: chosen.offsetTop - list.current.clientHeight / 2 });
  }, [currentMonth]);

  if (!today) return null;
  return (
    <nav className="mediaTimeline" aria-label="Навигация по датам медиа">
      <b aria-hidden>{today.label.replace(/^.*?, /, "")}</b>
      <div ref={list} className="mediaMonths">
        {months.map(({ month, firstDay }, index) => (
          <Fragment key={month.key}>
            {month.year !== months[index - 1]?.month.year && <small>{month.year}</small>}
            <button
              type="button"
              title={month.label}
              aria-label={`Перейти к месяцу: ${month.label}`}
              aria-current={month === currentMonth ? "date" : undefined}
              onClick={() => onJump(firstDay)}
            >
              {month.shortLabel}
            </button>
          </Fragment>
        ))}
      </div>
      {days.length > 1 && (
        <input
          type="range"
          min={0}
          max={days.length - 1}
          value={current}
          aria-label="Перейти к дате"
          aria-orientation="vertical"
          aria-valuetext={today.label}
          onChange={(event) => onJump(event.target.valueAsNumber)}
        />
      )}
      {hasMore && (
        <TextButton aria-label="Загрузить более ранние медиа" disabled={loading} onClick={onLoadMore}>
          Ранее
        </TextButton>
      )}
    </nav>
  );
}
