import { defaultRangeExtractor, useVirtualizer } from "@tanstack/react-virtual";
import { useImperativeHandle, useMemo, useRef, useState, type KeyboardEvent, type MouseEvent, type Ref } from "react";
import { flushSync } from "react-dom";
import { StickerGlyph } from "../../look/icons/glyphs.ts";
import type { EmojiCategory } from "../../records/emoji.ts";
import { FIRST_PLACE, gridRows, placeForKey, type GridPlace } from "./gridRules.ts";

export interface EmojiActions {
  pick(emoji: string): void;
  sendAsSticker?(emoji: string): void;
}

export interface EmojiGridHandle {
  focusFirst(): HTMLElement | null;
}

interface EmojiGridProps extends EmojiActions {
  ref: Ref<EmojiGridHandle>;
  label: string;
  categories: readonly EmojiCategory[];
  /** An arrow has led out at the top, or a letter was typed. */
  onLeave(): void;
}

const COLUMNS = 8;
const TITLE_PX = 32;
const LINE_PX = 44;

/** Only the lines in sight are drawn. It is one stop for Tab; the arrows move within it. */
export function EmojiGrid({ ref, label, categories, pick, sendAsSticker, onLeave }: EmojiGridProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const rows = useMemo(() => gridRows(categories, COLUMNS), [categories]);
  const [place, setPlace] = useState(FIRST_PLACE);
  // oxlint-disable-next-line incompatible-library -- nothing of it reaches a memoised view
  const lines = useVirtualizer({
    count: rows.length,
    overscan: 2,
    getScrollElement: () => scroller.current,
    estimateSize: (index) => (rows[index]?.emojis.length ? LINE_PX : TITLE_PX),
    // The line with the focus stays in the page, however far it is scrolled away.
    rangeExtractor: (range) => [...new Set([place.row, ...defaultRangeExtractor(range)])].toSorted((a, b) => a - b),
  });
  const shown = lines.getVirtualItems();

  function focusAt(next: GridPlace): HTMLElement | null {
    flushSync(() => setPlace(next));
    const button = scroller.current?.querySelector<HTMLElement>('[tabindex="0"]') ?? null;
    button?.focus({ preventScroll: true });
    button?.scrollIntoView({ block: "nearest" });
    return button;
  }
  useImperativeHandle(ref, () => ({ focusFirst: () => focusAt(FIRST_PLACE) }));

  function handleKey(event: KeyboardEvent) {
    if (event.ctrlKey || event.metaKey || event.altKey) return;
    if (/^\S$/u.test(event.key)) return onLeave();
    const next = placeForKey(rows, place, event.key);
    if (!next) return;
    event.preventDefault();
    if (event.key === "ArrowUp" && place.row === FIRST_PLACE.row) onLeave();
    else focusAt(next);
  }

  function press({ detail, currentTarget }: MouseEvent<HTMLElement>, emoji: string) {
    pick(emoji);
    // The editor takes the focus with the emoji, and there a second Enter would send the message.
    if (detail === 0) requestAnimationFrame(() => currentTarget.focus({ preventScroll: true }));
  }

  return (
    <div ref={scroller} className="pickerBody emojiGrid scrolls" role="group" aria-label={label} onKeyDown={handleKey}>
      <div style={{ height: lines.getTotalSize() }}>
        <p className="pickerTitle emojiTitle-held" aria-hidden>
          {rows[lines.range?.startIndex ?? 0]?.category.label}
        </p>
        {shown.map(({ index: row, start: top, size: height }) => {
          const { category, emojis = [] } = rows[row] ?? {};
          return emojis.length === 0 ? (
            <h3 key={row} className="pickerTitle emojiTitle" style={{ top }}>
              {category?.label}
            </h3>
          ) : (
            <div key={row} className="emojiLine" style={{ top, height }}>
              {emojis.map(({ emoji, label: title }, column) => {
                const tabIndex = row === place.row && column === place.column ? 0 : -1;
                return (
                  <span key={column} className="emojiCell" onFocus={() => tabIndex < 0 && setPlace({ row, column })}>
                    <button
                      type="button"
                      aria-label={`Выбрать ${emoji}`}
                      title={title}
                      tabIndex={tabIndex}
                      onClick={(event) => press(event, emoji)}
                    >
                      {emoji}
                    </button>
                    {sendAsSticker && (
                      <button
                        type="button"
                        className="emojiAsSticker"
                        aria-label={`Отправить ${emoji} как стикер`}
                        title="Отправить как стикер"
                        tabIndex={tabIndex}
                        onClick={() => sendAsSticker(emoji)}
                      >
                        <StickerGlyph size="tiny" />
                      </button>
                    )}
                  </span>
                );
              })}
            </div>
          );
        })}
      </div>
    </div>
  );
}
