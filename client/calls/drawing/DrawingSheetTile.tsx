import { memo } from "react";
import { PencilGlyph } from "../../look/icons/glyphs.ts";
import { DRAWING_AREA } from "./drawingArea.ts";
import { DrawingMarkShape } from "./DrawingMarkShape.tsx";
import { type DrawingMark, SHEET_SIZE } from "./markRules.ts";
import "./DrawingSheetTile.css";

interface DrawingSheetTileProps {
  marks: readonly DrawingMark[];
  open: boolean;
  onToggle: () => void;
}

/** The sheet in small, among the people. */
export const DrawingSheetTile = memo(function DrawingSheetTile({ marks, open, onToggle }: DrawingSheetTileProps) {
  const action = open ? "Закрыть лист" : "Открыть лист";
  return (
    <button
      type="button"
      className="sheetTile"
      title={action}
      aria-label={`${action} для рисования`}
      aria-pressed={open}
      onClick={onToggle}
      {...DRAWING_AREA}
    >
      <span className="sheetTilePicture">
        <svg viewBox={`0 0 ${SHEET_SIZE.width} ${SHEET_SIZE.height}`} aria-hidden>
          {marks.map((mark) => (
            <DrawingMarkShape key={mark.id} mark={mark} {...SHEET_SIZE} />
          ))}
        </svg>
        {marks.length === 0 && <PencilGlyph size={28} />}
      </span>
      <span className="sheetTileCaption">
        <strong>Лист для рисования</strong>
        {action}
      </span>
    </button>
  );
});
