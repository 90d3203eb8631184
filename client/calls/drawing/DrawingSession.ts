import { keepIfSame, keepListIfSame } from "../../records/sameRecord.ts";
import type { DrawingAction } from "./drawingReducer.ts";
import type { DrawingMark, DrawingPoint } from "./markRules.ts";

export interface DrawingSessionState {
  /** The marks are those that everybody sees. */
  ready: boolean;
  /** Whether anybody but the owner may draw. */
  allowOthers: boolean;
  marks: readonly DrawingMark[];
  /** Below zero until a set of marks has come. */
  revision: number;
  error: string;
  /** What somebody else is drawing just now. */
  preview: { mark: DrawingMark; at: number } | null;
  pointer: { author: string; point: DrawingPoint; at: number } | null;
}

const LIVE_MS = 1800;

/** A surface that several people draw on, as one client knows it. */
export abstract class DrawingSession {
  /** Whose marks are the user's own. */
  abstract readonly self: string;
  /** The surface itself: another one has another id. */
  abstract readonly source: string;
  /** May clear everything, and say whether others draw. */
  abstract readonly owner: boolean;
  abstract readonly canDraw: boolean;

  readonly #listeners = new Set<() => void>();
  #state: DrawingSessionState;

  protected constructor(state: Partial<DrawingSessionState> = {}) {
    this.#state = {
      ready: false,
      allowOthers: false,
      marks: [],
      revision: -1,
      error: "",
      preview: null,
      pointer: null,
      ...state,
    };
  }

  get state(): DrawingSessionState {
    return this.#state;
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  abstract command(action: DrawingAction): void;
  /** Where the user's laser points. */
  abstract point(point: DrawingPoint): void;
  /** Shows the others a mark that is still being drawn. */
  abstract preview(mark: DrawingMark): void;
  /** Asks for the marks again. */
  abstract sync(): unknown;

  /** A pointer whose owner fell silent must not stay. */
  expirePointer(): void {
    const { pointer, preview } = this.#state;
    const isOver = (live: { at: number } | null) => live !== null && Date.now() - live.at > LIVE_MS;
    if (isOver(pointer)) this.update({ pointer: null });
    if (isOver(preview)) this.update({ preview: null });
  }

  protected update(patch: Partial<DrawingSessionState>): void {
    const marks = patch.marks && keepKnownMarks(this.#state.marks, patch.marks);
    this.#state = { ...this.#state, ...patch, ...(marks && { marks }) };
    this.notify();
  }

  protected notify(): void {
    for (const listener of this.#listeners) listener();
  }
}

/** A mark that was there already is the same object as before, so only new ones are drawn. */
function keepKnownMarks(held: readonly DrawingMark[], next: readonly DrawingMark[]): readonly DrawingMark[] {
  const known = new Map(held.map((mark) => [mark.id, mark]));
  return keepListIfSame(
    held,
    next.map((mark) => keepIfSame(known.get(mark.id), mark)),
  );
}
