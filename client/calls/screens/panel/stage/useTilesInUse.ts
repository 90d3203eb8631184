import { type RefObject, useEffect, useRef } from "react";

export const TILE = "[data-participant-identity]";

export function tileIdentityAt(target: EventTarget | null): string | undefined {
  return target instanceof Element ? target.closest<HTMLElement>(TILE)?.dataset.participantIdentity : undefined;
}

/** Tells which tiles are under a pressed pointer or hold the focus: those must not move away. */
export function useTilesInUse(panel: RefObject<HTMLElement | null>): () => string[] {
  const pressed = useRef<string>(undefined);
  useEffect(() => {
    const listening = new AbortController();
    const { signal } = listening;
    panel.current?.addEventListener("pointerdown", ({ target }) => (pressed.current = tileIdentityAt(target)), {
      signal,
    });
    for (const end of ["pointerup", "pointercancel", "blur"])
      addEventListener(end, () => (pressed.current = undefined), { signal });
    return () => listening.abort();
  }, [panel]);
  return () => [pressed.current, tileIdentityAt(document.activeElement)].filter((identity) => identity !== undefined);
}
