import type { ComponentProps } from "react";
import type { EditHistoryAction } from "../../core/media/editHistory.ts";
import type { ImageEditHistory } from "../../core/media/editRecipe.ts";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { DrawGlyph, LetterGlyph, RedoGlyph, SparkleGlyph, UndoGlyph } from "../../look/icons/glyphs.ts";
import type { Glyph } from "../../look/icons/glyph.tsx";
import { CropGlyph, RotateGlyph } from "./editorGlyphs.ts";
import type { PhotoTool } from "./toolRules.ts";
import "./PhotoToolbar.css";

interface PhotoToolbarProps {
  history: ImageEditHistory;
  disabled: boolean;
  onTool(tool: PhotoTool): void;
  onEdit(action: EditHistoryAction): void;
  /** Given where the AI may edit this photo. */
  onAi?(): void;
}

export function PhotoToolbar({
  history: { past, present, future },
  disabled,
  onTool,
  onEdit,
  onAi,
}: PhotoToolbarProps) {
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

function ToolButton({ icon: Icon, children, ...button }: { icon: Glyph } & ComponentProps<"button">) {
  return (
    <button type="button" className="toolButton" {...button}>
      <Icon />
      {children}
    </button>
  );
}
