import { type Dispatch, type SetStateAction, useEffect, useState } from "react";
import { shownEditOf } from "../../core/media/mediaImage.ts";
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

interface BegunWork {
  work: ToolWork;
  /** The recipe as it was when the tool was taken up. */
  before: ImageEditRecipe;
}

/** By what is drawn on. The next look at the picture finds it, should another chat have taken the editor away. */
const unfinished = new WeakMap<File, BegunWork>();

export function isHalfEdited(file: File): boolean {
  return unfinished.has(shownEditOf(file).source);
}

/** The brush outlives the tools; a tool's work belongs to its `source`. */
export function usePhotoTools(source: File): PhotoTools {
  const [work, setWork] = useState(() => unfinished.get(source)?.work ?? null);
  const [before, setBefore] = useState(() => unfinished.get(source)?.before);
  const [brush, setBrush] = useState<Brush>({ color: "#ef4444", strokeWidth: 0.008 });
  const [workedSource, setWorkedSource] = useState(source);
  if (workedSource !== source) {
    setWorkedSource(source);
    setWork(unfinished.get(source)?.work ?? null);
    setBefore(unfinished.get(source)?.before);
  }
  const isTouched = work !== null && work.recipe !== before;
  useEffect(() => {
    if (isTouched && before) unfinished.set(source, { work, before });
  }, [source, work, before, isTouched]);

  function start(tool: PhotoTool, recipe: ImageEditRecipe) {
    const selectedTextId = (tool === "text" && recipe.texts.at(-1)?.id) || "";
    const plain = { tool, recipe, preset: FREE_CROP, selectedTextId };
    const started = tool === "text" && !selectedTextId ? withNewText(plain, newMediaId(), brush.color) : plain;
    setWork(started);
    setBefore(started.recipe);
  }

  function close() {
    unfinished.delete(source);
    setWork(null);
  }

  return { work, brush, isTouched, setWork, setBrush, start, close };
}
