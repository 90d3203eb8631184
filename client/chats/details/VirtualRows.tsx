import { useVirtualizer } from "@tanstack/react-virtual";
import { useLayoutEffect, useRef, useState, type ReactNode } from "react";
import { findScrollParent } from "./findScrollParent.ts";
import { useFocusedRow } from "./useFocusedRow.ts";
import "./VirtualRows.css";

interface VirtualRowsProps<Item> {
  label: string;
  /** An array, or anything that can give its entries one by one. */
  items: Pick<readonly Item[], "length" | "at">;
  keyOf: (item: Item) => string;
  children: (item: Item) => ReactNode;
}

/** That of a `ListRow` with an avatar. */
const ROW_HEIGHT = 56;

/** A list somewhere on a page that scrolls as a whole. Only the rows on screen are drawn. */
export function VirtualRows<Item>({ label, ...rows }: VirtualRowsProps<Item>) {
  const list = useRef<HTMLUListElement>(null);
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  useLayoutEffect(() => setScroller(list.current && findScrollParent(list.current)), []);
  return (
    <ul
      ref={list}
      className="virtualRows fixedHeight"
      aria-label={label}
      style={{ height: rows.items.length * ROW_HEIGHT }}
    >
      {scroller && <VisibleRows {...rows} scroller={scroller} list={list} />}
    </ul>
  );
}

type VisibleRowsProps<Item> = Omit<VirtualRowsProps<Item>, "label"> & {
  scroller: HTMLElement;
  list: { current: HTMLElement | null };
};

function VisibleRows<Item>({ items, keyOf, children, scroller, list }: VisibleRowsProps<Item>) {
  const [scrollMargin, setScrollMargin] = useState(0);
  const { setFocused, rangeExtractor } = useFocusedRow();
  // oxlint-disable-next-line exhaustive-deps -- after every drawing, since what stands above the list comes and goes
  useLayoutEffect(() => {
    const top = list.current?.getBoundingClientRect().top ?? 0;
    setScrollMargin(Math.round(top - scroller.getBoundingClientRect().top + scroller.scrollTop));
  });

  // oxlint-disable-next-line incompatible-library -- nothing of it reaches a memoised view
  const virtualizer = useVirtualizer({
    count: items.length,
    getScrollElement: () => scroller,
    estimateSize: () => ROW_HEIGHT,
    // Without it, a list that joins a scrolled page would send the page to its top.
    initialOffset: () => scroller.scrollTop,
    overscan: 6,
    scrollMargin,
    rangeExtractor,
  });

  return virtualizer.getVirtualItems().map(({ index }) => {
    const item = items.at(index);
    return (
      item !== undefined && (
        <li
          key={keyOf(item)}
          aria-posinset={index + 1}
          aria-setsize={items.length}
          style={{ top: index * ROW_HEIGHT, height: ROW_HEIGHT }}
          onFocus={() => setFocused(index)}
        >
          {children(item)}
        </li>
      )
    );
  });
}
