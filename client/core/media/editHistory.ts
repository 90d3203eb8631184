import {
  defaultEditRecipe,
  type ImageEditHistory,
  type ImageEditRecipe,
  type ImageEditState,
  ORIGINAL_SOURCE,
} from "./editRecipe.ts";
import { copyOfFile, editMetaOf, type FileEditMeta, getFileEditMeta, setFileEditMeta } from "./fileEditMeta.ts";

export type EditHistoryAction = { type: "undo" | "redo" } | { type: "apply"; value: ImageEditState };

const MAX_PAST_STATES = 50;

export function newEditHistory(sourceId = ORIGINAL_SOURCE, recipe = defaultEditRecipe): ImageEditHistory {
  return { version: 1, past: [], present: { sourceId, recipe }, future: [] };
}

export function mediaEditHistoryReducer(history: ImageEditHistory, action: EditHistoryAction): ImageEditHistory {
  const { past, present, future } = history;
  if (action.type === "apply") {
    if (canonicalText(action.value) === canonicalText(present)) return history;
    return { version: 1, past: [...past, present].slice(-MAX_PAST_STATES), present: action.value, future: [] };
  }
  const next = action.type === "undo" ? past.at(-1) : future[0];
  if (!next) return history;
  return action.type === "undo"
    ? { version: 1, past: past.slice(0, -1), present: next, future: [present, ...future] }
    : { version: 1, past: [...past, present], present: next, future: future.slice(1) };
}

export function isRecipeEdited(recipe: ImageEditRecipe): boolean {
  return canonicalText(recipe) !== canonicalText(defaultEditRecipe);
}

/** Names the version of a photo that a slow job was started for (32-bit FNV-1a). */
export function editStateKey(state: ImageEditState): string {
  let hash = 2166136261;
  for (const character of canonicalText(state)) hash = Math.imul(hash ^ character.charCodeAt(0), 16777619);
  return `${state.sourceId}:${hash >>> 0}`;
}

export function editHistoryOf(file: File): ImageEditHistory {
  const meta = getFileEditMeta(file);
  return meta?.history ?? newEditHistory(ORIGINAL_SOURCE, meta?.recipe);
}

export function hasEdits(file: File): boolean {
  const { sourceId, recipe } = editHistoryOf(file).present;
  return sourceId !== ORIGINAL_SOURCE || isRecipeEdited(recipe);
}

/** The picture that the present recipe is drawn over. */
export function currentEditSource(file: File): File {
  const meta = getFileEditMeta(file);
  return meta ? (meta.sources?.[editHistoryOf(file).present.sourceId] ?? meta.original) : file;
}

export function withFileEditMeta(file: File, changes: Partial<FileEditMeta>): File {
  return setFileEditMeta(copyOfFile(file), pruneEditSources({ ...editMetaOf(file), ...changes }));
}

/** Lets go of the AI results that neither undo nor redo can reach. */
function pruneEditSources(meta: FileEditMeta): FileEditMeta {
  const { sources, history } = meta;
  if (!sources || !history) return meta;
  const named = new Set([...history.past, history.present, ...history.future].map((state) => state.sourceId));
  return { ...meta, sources: Object.fromEntries(Object.entries(sources).filter(([id]) => named.has(id))) };
}

/** JSON with the fields in one order, however the value was put together. */
function canonicalText(value: ImageEditState | ImageEditRecipe): string {
  return JSON.stringify(value, (_name, field: unknown) =>
    field && typeof field === "object" && !Array.isArray(field)
      ? Object.fromEntries(Object.entries(field).sort(([a], [b]) => (a < b ? -1 : 1)))
      : field,
  );
}

/** Tells two states of one attachment apart without reading a byte. */
export function fileEditSignature(file: File): string {
  const meta = getFileEditMeta(file);
  return meta ? JSON.stringify([meta.id, meta.recipe, meta.asFile, meta.prepared, meta.history, meta.pendingAI]) : "";
}
