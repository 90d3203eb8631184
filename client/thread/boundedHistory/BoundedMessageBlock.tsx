import { use, useCallback, useState, type CSSProperties } from "react";
import { useStore } from "zustand";
import { useSlice } from "../../runtime/context.ts";
import { GuardedRow } from "../body/GuardedRow.tsx";
import type { RowSetting } from "../message/messageContent.ts";
import { landingMessageId } from "../scroll/landing.ts";
import { ThreadHistoryContext, type ThreadHistory } from "../threadInputs.ts";
import type { ShownRow } from "../timeline/Timeline.ts";
import { selectionEnds } from "./selectionEnds.ts";

interface BoundedMessageBlockProps {
  rows: readonly ShownRow[];
  setting: RowSetting;
  resizes: ResizeObserver;
  /** With its rows, and as long as nothing has been measured. */
  style: CSSProperties;
}

/** Rows this far beyond either edge of the screen are there before they are seen. */
const NEARNESS = "200% 0px";
/** Scrolling past costs nothing, and neither does turning back. */
const LINGERING_MS = 1000;

/** Far from the screen a block gives up its rows, and keeps their room. */
export function BoundedMessageBlock({ rows, setting, resizes, style }: BoundedMessageBlockProps) {
  const [room, setRoom] = useState<number | null>(null);
  const holds = (id: string) => id !== "" && rows.some(({ row }) => row.message.id === id);
  const holdsSelection = useSlice(selectionEnds, ({ ids }) => ids.some(holds));
  const holdsTarget = useHistoryInput((history) => targetsOf(history).some(holds));

  const watch = useCallback(
    (element: HTMLDivElement) => {
      let leaving: ReturnType<typeof setTimeout> | undefined;
      const leave = () => {
        // A row with the focus would take it along.
        if (element.contains(document.activeElement)) leaving = setTimeout(leave, LINGERING_MS);
        else setRoom((held) => held ?? element.offsetHeight);
      };
      const nearness = new IntersectionObserver(
        (entries) => {
          clearTimeout(leaving);
          if (entries.at(-1)?.isIntersecting) setRoom(null);
          else leaving = setTimeout(leave, LINGERING_MS);
        },
        { root: element.closest(".threadBody"), rootMargin: NEARNESS },
      );
      nearness.observe(element);
      resizes.observe(element);
      return () => {
        clearTimeout(leaving);
        nearness.disconnect();
        resizes.unobserve(element);
      };
    },
    [resizes],
  );

  const isDrawn = room === null || holdsSelection || holdsTarget;
  return (
    <div ref={watch} className="messageBlock" style={isDrawn ? style : { height: room }}>
      {isDrawn && rows.map((shown) => <GuardedRow key={shown.key} shown={shown} setting={setting} />)}
    </div>
  );
}

/** The messages that the thread is about to go to. */
function targetsOf(history: ThreadHistory): string[] {
  return [history.focusMessageId, history.focusMessageAnchorId, landingMessageId(history)];
}

function useHistoryInput<Value>(select: (history: ThreadHistory) => Value): Value {
  const history = use(ThreadHistoryContext);
  if (!history) throw new Error("The thread's rows are mounted without its inputs");
  return useStore(history, select);
}
