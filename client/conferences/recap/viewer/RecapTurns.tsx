import { useVirtualizer } from "@tanstack/react-virtual";
import { memo, useDeferredValue, useImperativeHandle, useLayoutEffect, useMemo, useRef } from "react";
import { useStore } from "zustand";
import { queryMatcher } from "../../../conversations/display/layoutTolerantQuery.ts";
import { avatarTone } from "../../../core/avatars/avatarLookRules.ts";
import { highlightMatches } from "../../../look/highlightMatches.tsx";
import type { RecapTurn } from "../../../records/recap.ts";
import { formatMinutesSeconds } from "../recapTexts.ts";
import type { RecapView } from "./RecapView.ts";

/** Two lines of text. Every turn on screen is measured. */
const USUAL_TURN_PX = 72;
const EDGE_PX = 8;

/** Hours of talk, of which only what is on screen is drawn. */
export function RecapTurns({ view }: { view: RecapView }) {
  const scroller = useRef<HTMLDivElement>(null);
  const focusNext = useRef("");
  const selectedId = useStore(view.store, (state) => state.turnId);
  const speaker = useStore(view.store, (state) => state.speaker);
  const query = useDeferredValue(useStore(view.store, (state) => state.query.trim()));
  const turns = useMemo(() => {
    const matches = queryMatcher(query);
    return view.doc.turns.filter(
      (turn) => (!speaker || turn.speaker === speaker) && matches(`${turn.speaker} ${turn.text}`),
    );
  }, [view, speaker, query]);

  // oxlint-disable-next-line incompatible-library -- nothing of it reaches a memoised view
  const virtualizer = useVirtualizer({
    count: turns.length,
    getScrollElement: () => scroller.current,
    getItemKey: (index) => turns[index]?.id ?? index,
    estimateSize: () => USUAL_TURN_PX,
    overscan: 6,
    paddingStart: EDGE_PX,
    paddingEnd: EDGE_PX,
    scrollPaddingStart: EDGE_PX,
    scrollPaddingEnd: EDGE_PX,
  });
  const shown = virtualizer.getVirtualItems();

  useImperativeHandle(view.turns, () => ({
    reveal(turnId, { focus } = {}) {
      const index = turns.findIndex(({ id }) => id === turnId);
      if (index < 0) return;
      virtualizer.scrollToIndex(index, { align: focus ? "start" : "auto" });
      if (!focus) return;
      focusNext.current = turnId;
      takeFocus();
    },
  }));
  // A distant turn is there only once the list has come to it.
  useLayoutEffect(takeFocus);

  function takeFocus() {
    const wanted = focusNext.current && `[data-turn="${CSS.escape(focusNext.current)}"]`;
    const turn = wanted && scroller.current?.querySelector<HTMLElement>(wanted);
    if (!turn) return;
    focusNext.current = "";
    turn.focus({ preventScroll: true });
  }

  const leaveFollowing = () => view.store.getState().following && view.setFollowing(false);
  return (
    <div
      ref={scroller}
      className="transcriptTurns scrolls"
      role="region"
      aria-label="Реплики"
      tabIndex={0}
      onWheel={leaveFollowing}
      onTouchMove={leaveFollowing}
    >
      {turns.length === 0 && <p role="status">Ничего не найдено. Измените поиск или говорящего.</p>}
      <div style={{ height: virtualizer.getTotalSize() }}>
        <div style={{ transform: `translateY(${shown[0]?.start ?? 0}px)` }}>
          {shown.map(({ index, key }) => {
            const turn = turns[index];
            return (
              turn && (
                <div key={key} ref={virtualizer.measureElement} data-index={index} className="turnPlace">
                  <Turn view={view} turn={turn} query={query} selected={turn.id === selectedId} />
                </div>
              )
            );
          })}
        </div>
      </div>
    </div>
  );
}

interface TurnProps {
  view: RecapView;
  turn: RecapTurn;
  query: string;
  selected: boolean;
}

const Turn = memo(function Turn({ view, turn, query, selected }: TurnProps) {
  const { id, speaker, text, start_seconds } = turn;
  const start = start_seconds === undefined ? "" : formatMinutesSeconds(start_seconds);
  return (
    <div
      className="turn"
      data-turn={id}
      tabIndex={-1}
      aria-current={selected || undefined}
      // A link leads to what was pressed last.
      onClick={() => view.store.setState({ turnId: id })}
    >
      <header>
        <strong data-tone={avatarTone(speaker, "dm")}>{speaker}</strong>
        {start && view.hasMedia ? (
          <button
            type="button"
            className="timeLink"
            aria-label={`Слушать с ${start}, ${speaker}`}
            onClick={() => view.listenFrom(turn)}
          >
            {start}
          </button>
        ) : (
          start && <time>{start}</time>
        )}
      </header>
      <p>{highlightMatches(text, query)}</p>
    </div>
  );
});
