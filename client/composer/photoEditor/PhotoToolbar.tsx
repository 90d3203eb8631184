/*
 * Draws the row of photo editing buttons and turns clicks into callbacks, keeping no state of its
 * own. Crop, draw and text only report the chosen tool through onTool, while rotation, undo and
 * redo leave as history actions through onEdit. The result comes back in the history prop: its
 * present is the base of the next rotation, and its past and future decide whether undo and redo
 * can be pressed.
 */
import type { ComponentProps } from "react";
import type { EditHistoryAction } from "../../core/media/editHistory.ts";
import type { ImageEditHistory } from "../../core/media/editRecipe.ts";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { DrawGlyph, LetterGlyph, RedoGlyph, SparkleGlyph, UndoGlyph } from "../../look/icons/glyphs.ts";
import { type Glyph, glyph } from "../../look/icons/glyph.tsx";
import type { PhotoTool } from "./toolRules.ts";
import "./PhotoToolbar.css";

interface PhotoToolbarProps {
  history: ImageEditHistory;
  /**
   * Set on the fieldset, so the browser disables all the buttons inside it at once.
   */
  disabled: boolean;
  onTool(tool: PhotoTool): void;
  onEdit(action: EditHistoryAction): void;
  /** Given where the AI may edit this photo. */
  onAi?(): void;
}

const CropGlyph = glyph({
  line: "M6.6 2.8v11.4a3.2 3.2 0 0 0 3.2 3.2h11.4M2.8 6.6h3.6M10.2 6.6h4a3.2 3.2 0 0 1 3.2 3.2v4M17.4 17.6v3.6",
});
const RotateGlyph = glyph({
  line: "M6.8 10h5a3 3 0 0 1 3 3v4.4a3 3 0 0 1-3 3h-5a3 3 0 0 1-3-3V13a3 3 0 0 1 3-3zM11.6 5h2.6a6 6 0 0 1 6 6v1.4M17.8 10.4l2.4 2.4 2.2-2.4",
});

export function PhotoToolbar({
  history: { past, present, future },
  disabled,
  onTool,
  onEdit,
  onAi,
}: PhotoToolbarProps) {
  // Builds a new value and leaves present untouched. The angle wraps round: 270 + 90 = 360, and
  // 360 % 360 gives 0.
  function rotate() {
    const recipe = { ...present.recipe, rotation: (present.recipe.rotation + 90) % 360 };
    onEdit({ type: "apply", value: { ...present, recipe } });
  }

  return (
    <fieldset className="mediaTools" aria-label="Редактирование фотографии" disabled={disabled}>
      {onAi && (
        <ToolButton className="toolButton toolButton-accent" icon={SparkleGlyph} onClick={onAi}>
          Изменить с ИИ
        </ToolButton>
      )}
      <ToolButton icon={CropGlyph} onClick={() => onTool("crop")}>
        Обрезать
      </ToolButton>
      <ToolButton icon={DrawGlyph} onClick={() => onTool("draw")}>
        Рисовать
      </ToolButton>
      <ToolButton icon={LetterGlyph} onClick={() => onTool("text")}>
        Текст
      </ToolButton>
      <ToolButton icon={RotateGlyph} title="Повернуть на 90°" onClick={rotate}>
        Повернуть
      </ToolButton>
      <IconButton
        icon={UndoGlyph}
        label="Отменить правку"
        disabled={past.length === 0}
        onClick={() => onEdit({ type: "undo" })}
      />
      <IconButton
        icon={RedoGlyph}
        label="Повторить правку"
        disabled={future.length === 0}
        onClick={() => onEdit({ type: "redo" })}
      />
    </fieldset>
  );
}

/**
 * The caller's props are spread last, so a className replaces the default one instead of adding to
 * it; that is why the accent button names both classes.
 */
function ToolButton({ icon: Icon, children, ...button }: { icon: Glyph } & ComponentProps<"button">) {
  return (
    <button type="button" className="toolButton" {...button}>
      <Icon />
      {children}
    </button>
  );
}
