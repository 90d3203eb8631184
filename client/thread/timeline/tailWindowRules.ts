import type { Message } from "../../records/message.ts";

/** How much of the loaded history is rendered: a chat opens with its last screenful and grows upwards on demand. */
export interface TailWindow {
  /** The time of the first rendered message, which outlives that message; null before there is one, "" for all. */
  readonly since: string | null;
  /** The user has been further up, so the window is never cut back. */
  readonly expanded: boolean;
}

export interface TailNeeds {
  /** Rows that surely fill the body. */
  readonly size: number;
  readonly following: boolean;
  /** A message that has to be rendered, or "". */
  readonly targetId: string;
}

const MIN_TAIL_SIZE = 12;
const LOWEST_ROW_PX = 38;
/** So many signs more make a message surely one such row higher. */
const ROW_SIGNS = 200;
/** Above the thread. The composer lies over its end. */
const HEADER_PX = 64;
const GROWTH_STEP = 100;

export const unopenedTail: TailWindow = { since: null, expanded: false };
export const wholeWindow: TailWindow = { since: "", expanded: true };

export function tailWindowSize(viewHeight: number): number {
  return Math.max(MIN_TAIL_SIZE, Math.ceil((viewHeight - HEADER_PX) / LOWEST_ROW_PX));
}

/** The window after a change of the messages or the needs; the same object when it stays. */
export function fitTailWindow(tail: TailWindow, messages: readonly Message[], needs: TailNeeds): TailWindow {
  if (messages.length === 0) return tail;
  const { size, following, targetId } = needs;
  const held = tailStart(tail, messages);
  const target = targetId ? messages.findLastIndex((message) => message.id === targetId) : -1;
  const aboveTarget = screenBefore(messages, target, size);
  if (target >= 0 && held > aboveTarget) return startingAt(messages, aboveTarget, true);

  const shortest = screenBefore(messages, messages.length, size);
  const lagging = following && !tail.expanded && target < 0 && messages.length - held > 2 * size;
  if (held <= shortest && !lagging) return tail;
  const fitted = startingAt(messages, shortest, tail.expanded);
  return fitted.since === tail.since ? tail : fitted;
}

/** Where the messages begin that surely fill the body up to `end`. */
function screenBefore(messages: readonly Message[], end: number, size: number): number {
  let start = end;
  for (let rows = 0; rows < size && start > 0; start--) {
    rows += 1 + Math.floor((messages[start - 1]?.body.length ?? 0) / ROW_SIGNS);
  }
  return start;
}

export function growTailWindow(tail: TailWindow, messages: readonly Message[]): TailWindow {
  return startingAt(messages, tailStart(tail, messages) - GROWTH_STEP, true);
}

/** The index of the first rendered message. */
export function tailStart({ since }: TailWindow, messages: readonly Message[]): number {
  if (since === null) return messages.length;
  const start = messages.findIndex((message) => message.created_at >= since);
  return start < 0 ? messages.length : start;
}

function startingAt(messages: readonly Message[], index: number, expanded: boolean): TailWindow {
  return { since: messages[Math.max(index, 0)]?.created_at ?? "", expanded };
}
