import { memo, useCallback, type ReactNode, type Ref } from "react";
import { VIRTUALIZED_HISTORY_ENABLED } from "../../core/config/buildSettings.ts";
import { BoundedMessageBlock } from "../boundedHistory/BoundedMessageBlock.tsx";
import type { RowSetting } from "../message/messageContent.ts";
import type { Chapter, RowBlock } from "../timeline/rowBlocksRules.ts";
import type { ShownRow } from "../timeline/Timeline.ts";
import { GuardedRow } from "./GuardedRow.tsx";

interface SharedProps {
  setting: RowSetting;
  /** Is given every chapter and every block. */
  resizes: ResizeObserver;
}

interface SkippableProps extends Pick<SharedProps, "resizes"> {
  className: string;
  rowCount: number;
  children: ReactNode;
}

const ESTIMATED_ROW_PX = 80;

export const MessageBlocks = memo(function MessageBlocks({
  chapters,
  ref,
  ...shared
}: SharedProps & { chapters: readonly Chapter<ShownRow>[]; ref: Ref<HTMLDivElement> }) {
  return (
    <div ref={ref}>
      {chapters.map((chapter) => (
        <MessageChapter key={chapter.key} blocks={chapter.rows} {...shared} />
      ))}
    </div>
  );
});

const MessageChapter = memo(function MessageChapter({
  blocks,
  ...shared
}: SharedProps & { blocks: readonly RowBlock<ShownRow>[] }) {
  const rowCount = blocks.reduce((count, block) => count + block.rows.length, 0);
  return (
    <Skippable className="messageChapter" rowCount={rowCount} resizes={shared.resizes}>
      {blocks.map((block) => (
        <MessageBlock key={block.key} rows={block.rows} {...shared} />
      ))}
    </Skippable>
  );
});

const MessageBlock = memo(function MessageBlock({
  rows,
  setting,
  resizes,
}: SharedProps & { rows: readonly ShownRow[] }) {
  if (VIRTUALIZED_HISTORY_ENABLED)
    return <BoundedMessageBlock rows={rows} setting={setting} resizes={resizes} style={roomFor(rows.length)} />;
  return (
    <Skippable className="messageBlock" rowCount={rows.length} resizes={resizes}>
      {rows.map((shown) => (
        <GuardedRow key={shown.key} shown={shown} setting={setting} />
      ))}
    </Skippable>
  );
});

/** Far from the screen the browser leaves it out, and counts with the height that it last had or is guessed to have. */
function Skippable({ className, rowCount, resizes, children }: SkippableProps) {
  const watch = useCallback(
    (element: HTMLDivElement) => {
      resizes.observe(element);
      return () => resizes.unobserve(element);
    },
    [resizes],
  );
  return (
    <div ref={watch} className={className} style={roomFor(rowCount)}>
      {children}
    </div>
  );
}

function roomFor(rowCount: number) {
  return { containIntrinsicHeight: `auto ${rowCount * ESTIMATED_ROW_PX}px` };
}
