import { useEffect, useImperativeHandle, useRef, useState, type Ref } from "react";
import type { ThreadScrollController } from "../scroll/ThreadScrollController.ts";
import { formatDayLabel } from "../timeline/messageTimeRules.ts";

export interface DatePillHandle {
  onScroll(): void;
}

const DATE_PROBE_PX = 62;
const datePillHideMs = 1400;

/** Names the day at the top of the screen while the user scrolls through history. */
export function DatePill({ scroll, ref }: { scroll: ThreadScrollController; ref: Ref<DatePillHandle> }) {
  const [label, setLabel] = useState("");
  const [visible, setVisible] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  useImperativeHandle(ref, () => ({
    onScroll() {
      const rows = scroll.state.nearBottom ? [] : scroll.visibleRows();
      const row = rows.findLast(({ top }) => top <= DATE_PROBE_PX) ?? rows[0];
      if (row) setLabel(formatDayLabel(row.element.dataset.messageTime ?? ""));
      // At the very top the day's own divider stands in the pill's place.
      setVisible(row !== undefined && (scroll.shownBody?.scrollTop ?? 0) > DATE_PROBE_PX);
      clearTimeout(timer.current);
      if (row) timer.current = setTimeout(() => setVisible(false), datePillHideMs);
    },
  }));

  if (!label) return null;
  return (
    <div className="threadPill datePill" data-visible={visible} aria-hidden="true">
      {label}
    </div>
  );
}
