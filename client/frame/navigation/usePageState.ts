import { useEffect, useState } from "react";
import type { DetailsPanel } from "./navigationState.ts";

/**
 * `useState` for what is typed on a details page: it lasts as long as the page is open, not just its view. A session
 * that ends by itself takes the view away, and the same person then finds everything as it was.
 */
export function usePageState<T>(kept: WeakMap<DetailsPanel, T>, panel: DetailsPanel, initial: T) {
  const [state, setState] = useState(() => kept.get(panel) ?? initial);
  useEffect(() => void kept.set(panel, state), [kept, panel, state]);
  return [state, setState] as const;
}
