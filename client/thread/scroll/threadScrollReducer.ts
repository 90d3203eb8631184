/** "following" stays at the newest message; "detached" keeps the rows on screen where they are. */
export type ThreadScrollMode = "initializing" | "following" | "detached";

export interface ThreadScrollState {
  readonly mode: ThreadScrollMode;
  /** The first positioning is done. Until then the user's scrolling never changes the mode. */
  readonly settled: boolean;
  readonly nearBottom: boolean;
}

export type ThreadScrollAction =
  | { type: "follow" }
  | { type: "focus-finish" | "history-intent" | "user-position" | "sync-position"; nearBottom: boolean };

export const initialThreadScrollState: ThreadScrollState = { mode: "initializing", settled: false, nearBottom: true };

export function threadScrollReducer(state: ThreadScrollState, action: ThreadScrollAction): ThreadScrollState {
  if (action.type === "follow") return { mode: "following", settled: true, nearBottom: true };
  const { nearBottom } = action;
  const modeByPosition = nearBottom ? "following" : "detached";
  if (action.type === "focus-finish") return { mode: modeByPosition, settled: true, nearBottom };
  if (action.type === "sync-position" || !state.settled) return { ...state, nearBottom };
  return { mode: action.type === "history-intent" ? "detached" : modeByPosition, settled: true, nearBottom };
}
