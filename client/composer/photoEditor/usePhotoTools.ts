import { type Dispatch, type SetStateAction, useState } from "react";
import type { ImageEditRecipe } from "../../core/media/editRecipe.ts";
import { newMediaId } from "../../core/media/fileEditMeta.ts";
import { FREE_CROP } from "./cropRules.ts";
import { type Brush, type PhotoTool, type ToolWork, withNewText } from "./toolRules.ts";

export interface PhotoTools {
  /** Null while no tool is in hand. */
  work: ToolWork | null;
  brush: Brush;
  /** Something would be lost if the tool were put down now. */
  isTouched: boolean;
  setWork: Dispatch<SetStateAction<ToolWork | null>>;
  setBrush(brush: Brush): void;
  start(tool: PhotoTool, recipe: ImageEditRecipe): void;
  close(): void;
}

/** The brush outlives the tools; a tool's work ends when another `source` comes on view. */
export function usePhotoTools(source: File): PhotoTools {
  const [work, setWork] = useState<ToolWork | null>(null);
  /** The recipe as it was when the tool was taken up. */
  const [before, setBefore] = useState<ImageEditRecipe>();
  const [brush, setBrush] = useState<Brush>({ color: "#ef4444", strokeWidth: 0.008 });
  const [workedSource, setWorkedSource] = useState(source);
  if (workedSource !== source) {
    setWorkedSource(source);
    setWork(null);
  }

  function start(tool: PhotoTool, recipe: ImageEditRecipe) {
    const selectedTextId = (tool === "text" && recipe.texts.at(-1)?.id) || "";
    const plain = { tool, recipe, preset: FREE_CROP, selectedTextId };
    const started = tool === "text" && !selectedTextId ? withNewText(plain, newMediaId(), brush.color) : plain;
    setWork(started);
    setBefore(started.recipe);
  }

  const isTouched = work !== null && work.recipe !== before;
  return { work, brush, isTouched, setWork, setBrush, start, close: () => setWork(null) };
}
