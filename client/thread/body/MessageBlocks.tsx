import { memo, useCallback, type Ref } from "react";
import { MessageRow, type RowSetting } from "../message/MessageRow.tsx";
import type { RowBlock } from "../timeline/rowBlocks.ts";
import type { ShownRow } from "../timeline/Timeline.ts";

interface BlockProps {
  setting: RowSetting;
  /** Is given every block. */
  resizes: ResizeObserver;
}

const ESTIMATED_ROW_PX = 80;

export const MessageBlocks = memo(function MessageBlocks({
  blocks,
  ref,
  ...shared
}: BlockProps & { blocks: readonly RowBlock<ShownRow>[]; ref: Ref<HTMLDivElement> }) {
  return (
    <div ref={ref}>
      {blocks.map((block) => (
        <MessageBlock key={block.key} block={block} {...shared} />
      ))}
    </div>
  );
});

const MessageBlock = memo(function MessageBlock({
  block,
  setting,
  resizes,
}: BlockProps & { block: RowBlock<ShownRow> }) {
  const watch = useCallback(
    (element: HTMLDivElement) => {
      resizes.observe(element);
      return () => resizes.unobserve(element);
    },
    [resizes],
  );
  return (
    <div
      ref={watch}
      className="messageBlock"
      style={{ containIntrinsicHeight: `auto ${block.rows.length * ESTIMATED_ROW_PX}px` }}
    >
      {block.rows.map((shown) => (
        <MessageRow key={shown.key} shown={shown} setting={setting} />
      ))}
    </div>
  );
});
