import { isRecord } from "../../../shared/untrusted.ts";
import { type DrawingMark, readMark } from "./markRules.ts";

export type DrawingAction =
  | { type: "add"; mark: DrawingMark }
  | { type: "remove"; id: string }
  | { type: "clear-own" | "undo" | "redo" | "clear-all" }
  | { type: "permission"; enabled: boolean };

/** What one author has drawn, before each of their changes and before each that they undid. */
interface AuthorHistory {
  past: readonly (readonly DrawingMark[])[];
  future: readonly (readonly DrawingMark[])[];
}

/** All marks of a surface, in drawing order, as the one who keeps them for everybody holds them. */
export interface Drawing {
  readonly marks: readonly DrawingMark[];
  readonly histories: ReadonlyMap<string, AuthorHistory>;
}

export const EMPTY_DRAWING: Drawing = { marks: [], histories: new Map() };

const MAX_UNDO_STEPS = 20;
const NO_HISTORY: AuthorHistory = { past: [], future: [] };

/**
 * The drawing after an author's own change, which never touches the marks of others. "refused" when it has no room or
 * the mark is no good; undefined when there is nothing to do.
 */
export function drawnBy(
  author: string,
  action: unknown,
  { marks, histories }: Drawing,
  maxMarks: number,
): Drawing | "refused" | undefined {
  if (!isRecord(action)) return undefined;
  const own = marks.filter((mark) => mark.author === author);
  const others = marks.filter((mark) => mark.author !== author);
  const { past, future } = histories.get(author) ?? NO_HISTORY;

  function changed(next: readonly DrawingMark[] | undefined, history: AuthorHistory) {
    if (!next) return undefined;
    const all = [...others, ...next];
    // An undone mark may meanwhile have lent its id to another author's: nobody would accept a set with both.
    if (all.length > maxMarks || new Set(all.map(({ id }) => id)).size < all.length) return "refused";
    const kept = { past: history.past.slice(-MAX_UNDO_STEPS), future: history.future };
    return { marks: all, histories: new Map(histories).set(author, kept) };
  }
  const change = (next: readonly DrawingMark[]) => changed(next, { past: [...past, own], future: [] });

  switch (action.type) {
    case "add": {
      const mark = readMark(action.mark, author);
      return mark ? change([...own, mark]) : "refused";
    }
    case "remove":
      return change(own.filter(({ id }) => id !== action.id));
    case "clear-own":
      return change([]);
    case "undo":
      return changed(past.at(-1), { past: past.slice(0, -1), future: [...future, own] });
    case "redo":
      return changed(future.at(-1), { past: [...past, own], future: future.slice(0, -1) });
    default:
      return undefined;
  }
}
