import { useVirtualizer } from "@tanstack/react-virtual";
import { memo, useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState, type RefObject } from "react";
import { isUsableRatio, statedRatio } from "../../content/media/mediaSize.ts";
import { findScrollParent } from "../details/findScrollParent.ts";
import { useFocusedRow } from "../details/useFocusedRow.ts";
import type { SharedAttachment } from "./collectSharedContent.ts";
import { layoutGallery, type GalleryLayout, type GalleryLine } from "./galleryLines.ts";
import { clampedAspectRatio, TILE_GAP } from "./justifiedRows.ts";
import { groupSharedMediaByMonthAndDay } from "./mediaDates.ts";
import { MediaTimeline, type OlderMedia } from "./MediaTimeline.tsx";
import { SharedMediaTile, type TileActions } from "./SharedMediaTile.tsx";
import "./SharedMediaGallery.css";

interface GalleryProps extends OlderMedia {
  items: readonly SharedAttachment[];
  onOpen(item: SharedAttachment): void;
}

/** Where the lines stand in the page that scrolls. */
interface Place {
  readonly scroller: HTMLElement;
  readonly top: number;
  readonly width: number;
}

/** The day at this distance from the top of the page is the current one. */
const PROBE_PX = 144;
const TOLERANCE_PX = 2;

/** Photos and videos by month and day, in justified rows, of which only those near the screen are drawn. */
export function SharedMediaGallery({ items, onOpen, ...older }: GalleryProps) {
  const box = useRef<HTMLDivElement>(null);
  const place = usePlace(box);
  const [seenRatios, setSeenRatios] = useState<Readonly<Record<string, number | undefined>>>({});
  const months = useMemo(() => groupSharedMediaByMonthAndDay(items), [items]);
  const width = place?.width ?? 0;
  const layout = useMemo(
    () =>
      layoutGallery(months, width, ({ id, attachment }) =>
        clampedAspectRatio(statedRatio(attachment) ?? seenRatios[id]),
      ),
    [months, width, seenRatios],
  );
  const [currentDay, jumpToDay] = useCurrentDay(layout, place);

  const onDimensions = useCallback<TileActions["onDimensions"]>(({ id, attachment }, naturalWidth, naturalHeight) => {
    const ratio = naturalWidth / naturalHeight;
    if (statedRatio(attachment) || !isUsableRatio(ratio)) return;
    setSeenRatios((seen) => (seen[id] === ratio ? seen : { ...seen, [id]: ratio }));
  }, []);

  return (
    <div className="sharedGallery">
      <div ref={box} className="galleryLines" style={{ height: layout.height }}>
        {place && <VisibleLines lines={layout.lines} place={place} onOpen={onOpen} onDimensions={onDimensions} />}
      </div>
      <MediaTimeline days={layout.days} current={currentDay} onJump={jumpToDay} {...older} />
    </div>
  );
}

function VisibleLines({ lines, place, ...actions }: TileActions & { lines: readonly GalleryLine[]; place: Place }) {
  const { setFocused, rangeExtractor } = useFocusedRow();
  // oxlint-disable-next-line incompatible-library -- nothing of it reaches a memoised view
  const virtualizer = useVirtualizer({
    count: lines.length,
    getScrollElement: () => place.scroller,
    estimateSize: (index) => lines[index]?.height ?? 0,
    // A new function is what makes it ask for the heights again.
    getItemKey: useCallback((index: number) => lines[index]?.key ?? index, [lines]),
    initialOffset: () => place.scroller.scrollTop,
    scrollMargin: place.top,
    overscan: 4,
    rangeExtractor,
  });
  return virtualizer.getVirtualItems().map(({ index }) => {
    const line = lines[index];
    return line && <Line key={line.key} index={index} line={line} onFocusIn={setFocused} {...actions} />;
  });
}

interface LineProps extends TileActions {
  index: number;
  line: GalleryLine;
  onFocusIn(index: number): void;
}

const Line = memo(function Line({ index, line, onFocusIn, ...actions }: LineProps) {
  const { top, height } = line;
  if (line.kind !== "row") {
    const Heading = line.kind === "month" ? "h3" : "h4";
    return <Heading style={{ top, height }}>{line.label}</Heading>;
  }
  return (
    <div
      className="galleryRow"
      style={{ top, height: height - TILE_GAP, gap: TILE_GAP }}
      onFocus={() => onFocusIn(index)}
    >
      {line.row.items.map((item, place) => (
        <SharedMediaTile key={item.id} item={item} width={line.row.widths[place]} {...actions} />
      ))}
    </div>
  );
});

function usePlace(box: RefObject<HTMLElement | null>): Place | undefined {
  const [place, setPlace] = useState<Place>();
  useLayoutEffect(() => {
    const element = box.current;
    const scroller = element && findScrollParent(element);
    if (!scroller) return;
    const measure = () => {
      const width = element.clientWidth;
      const top = Math.round(
        element.getBoundingClientRect().top - scroller.getBoundingClientRect().top + scroller.scrollTop,
      );
      if (width > 0) setPlace((held) => (held?.width === width && held.top === top ? held : { scroller, top, width }));
    };
    measure();
    // What stands above the gallery grows and shrinks too. Drawing waits a frame, since it changes these very sizes.
    let frame = 0;
    const sizes = new ResizeObserver(() => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(measure);
    });
    for (const part of [element, ...scroller.children]) sizes.observe(part);
    return () => {
      sizes.disconnect();
      cancelAnimationFrame(frame);
    };
  }, [box]);
  return place;
}

function useCurrentDay({ days }: GalleryLayout, place: Place | undefined): [number, (day: number) => void] {
  const [current, setCurrent] = useState(0);
  // The last days cannot reach the top of the page: a day that was chosen stays current until the page moves on.
  const jumpedTo = useRef<number>(undefined);

  useEffect(() => {
    if (!place) return;
    const { scroller, top } = place;
    const follow = () => {
      const { scrollTop, scrollHeight, clientHeight } = scroller;
      if (scrollTop === jumpedTo.current) return;
      jumpedTo.current = undefined;
      const isAtEnd = scrollTop > 0 && scrollHeight - clientHeight - scrollTop <= TOLERANCE_PX;
      const probe = isAtEnd ? Infinity : scrollTop - top + PROBE_PX + TOLERANCE_PX;
      const below = days.findIndex((day) => day.top > probe);
      setCurrent(below < 0 ? days.length - 1 : Math.max(below - 1, 0));
    };
    follow();
    scroller.addEventListener("scroll", follow, { passive: true });
    return () => scroller.removeEventListener("scroll", follow);
  }, [days, place]);

  function jump(day: number) {
    const target = days[day];
    if (!place || !target) return;
    const { scroller } = place;
    const covered = Number.parseFloat(getComputedStyle(scroller).scrollPaddingTop) || 0;
    scroller.scrollTo({ top: place.top + target.top - covered, behavior: "instant" });
    jumpedTo.current = scroller.scrollTop;
    setCurrent(day);
  }

  return [Math.min(current, days.length - 1), jump];
}
