import { useEffect, useState, type ReactNode } from "react";

/** The last to come is drawn first: it is the newest message, and the likeliest to be on screen. */
const waiting: (() => void)[] = [];
/** Long enough for a frame and a key to get their turn. */
const PAUSE_MS = 20;

/** Shows its children until the text has had a task of its own to be drawn in. */
export function LateText({ draw, children }: { draw: () => ReactNode; children?: ReactNode }) {
  const [isDue, setDue] = useState(false);
  useEffect(() => {
    if (waiting.push(() => setDue(true)) === 1) setTimeout(giveTurn, PAUSE_MS);
  }, []);
  return isDue ? draw() : children;
}

function giveTurn(): void {
  waiting.pop()?.();
  if (waiting.length > 0) setTimeout(giveTurn, PAUSE_MS);
}
