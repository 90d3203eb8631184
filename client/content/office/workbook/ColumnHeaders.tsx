import { useState, type KeyboardEvent, type PointerEvent } from "react";
import {
  columnLetters,
  MAX_COLUMN_WIDTH,
  MIN_COLUMN_WIDTH,
  visibleColumnIndexes,
  type AxisWindow,
} from "./axisRules.ts";
import type { SheetLook } from "./SheetPane.tsx";

interface ColumnHeadersProps {
  look: SheetLook;
  columnWindow: AxisWindow;
  onColumnWidth(column: number, width: number | undefined): void;
}

interface ResizeHandleProps {
  letters: string;
  /** At zoom 1. */
  width: number;
  zoom: number;
  onWidth(width: number | undefined): void;
}

const KEY_STEPS: Record<string, number> = { ArrowLeft: -8, ArrowRight: 8 };

export function ColumnHeaders({
  look: { columns, frozenColumns, zoom },
  columnWindow,
  onColumnWidth,
}: ColumnHeadersProps) {
  const indexes = visibleColumnIndexes(columns, columnWindow, frozenColumns);
  return (
    <div className="sheetHeaders" role="row" aria-label="Заголовки столбцов">
      {indexes.map((index) => {
        const letters = columnLetters(index);
        return (
          <div
            key={index}
            className={index < frozenColumns ? "sheetHeader sheetHeader-frozen" : "sheetHeader"}
            role="columnheader"
            aria-label={letters}
            aria-colindex={index + 1}
            style={{ left: columns.offset(index), width: columns.size(index) }}
          >
            {letters}
            <ResizeHandle
              letters={letters}
              width={columns.size(index) / zoom}
              zoom={zoom}
              onWidth={(width) => onColumnWidth(index, width)}
            />
          </div>
        );
      })}
    </div>
  );
}

/** It holds the pointer during a drag, so its cursor shows wherever the pointer goes, and no text is selected. */
function ResizeHandle({ letters, width, zoom, onWidth }: ResizeHandleProps) {
  const [drag, setDrag] = useState<{ x: number; width: number }>();

  function startDrag(event: PointerEvent) {
    if (event.button !== 0) return;
    event.preventDefault();
    event.currentTarget.setPointerCapture(event.pointerId);
    setDrag({ x: event.clientX, width });
  }

  /** Enter brings back the original width. */
  function resizeByKey(event: KeyboardEvent) {
    const step = KEY_STEPS[event.key];
    if (!step && event.key !== "Enter") return;
    event.preventDefault();
    onWidth(step && width + step);
  }

  return (
    <div
      role="separator"
      aria-label={`Изменить ширину столбца ${letters}`}
      aria-orientation="vertical"
      aria-valuemin={MIN_COLUMN_WIDTH}
      aria-valuemax={MAX_COLUMN_WIDTH}
      aria-valuenow={Math.round(width)}
      title="Перетащите для изменения ширины; двойной щелчок — исходная ширина"
      tabIndex={0}
      onPointerDown={startDrag}
      onPointerMove={({ clientX }) => drag && onWidth(drag.width + (clientX - drag.x) / zoom)}
      onLostPointerCapture={() => setDrag(undefined)}
      onDoubleClick={() => onWidth(undefined)}
      onKeyDown={resizeByKey}
    />
  );
}
