import { type DOMAttributes, type PointerEvent, useCallback, useEffect, useRef, useState } from "react";
import { isInsideDrawingArea } from "../../../drawing/drawingArea.ts";
import { TILE } from "../stage/useTilesInUse.ts";

export const CHROME_HIDE_DELAY_MS = 2400;

export type ChromeProps = DOMAttributes<HTMLElement> & { "data-call-chrome": "" };

export interface CallChrome {
  visible: boolean;
  /** For the whole panel. */
  stageProps: DOMAttributes<HTMLElement>;
  /** For each thing that fades. */
  chromeProps: ChromeProps;
}

const PRESSABLE = "button, a, input, select, textarea, [role=button], [data-call-chrome]";

/** The header and the controls leave the stage to the people while nobody reaches for them. */
export function useCallChromeAutoHide({ enabled, pinned }: { enabled: boolean; pinned: boolean }): CallChrome {
  const hides = enabled && !pinned;
  const [shown, setShown] = useState(true);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const pointerInChrome = useRef(false);
  /** Whoever draws a long line has not gone away, and wants to see what is below it. */
  const drawingPointers = useRef(new Set<number>());
  const tapOnlyReveals = useRef(false);
  /** A tap also moves the focus, which reveals; its click must still know how things stood. */
  const shownAtPress = useRef(true);

  const schedule = useCallback(() => {
    clearTimeout(timer.current);
    if (!hides || pointerInChrome.current || drawingPointers.current.size > 0) return;
    timer.current = setTimeout(() => {
      // A button keeps the focus after a click too, but only someone at the keyboard needs to see where it is.
      if (!document.querySelector("[data-call-chrome] :focus-visible")) setShown(false);
    }, CHROME_HIDE_DELAY_MS);
  }, [hides]);

  if (!hides && !shown) setShown(true);
  useEffect(() => {
    // A menu that closes under the pointer never reports that the pointer left it.
    pointerInChrome.current = document.querySelector("[data-call-chrome]:hover") !== null && !isTouchScreen();
    schedule();
    return () => clearTimeout(timer.current);
  }, [schedule]);

  useEffect(() => {
    const listening = new AbortController();
    const release = ({ pointerId }: globalThis.PointerEvent) => {
      if (drawingPointers.current.delete(pointerId)) schedule();
    };
    for (const end of ["pointerup", "pointercancel"] as const)
      addEventListener(end, release, { capture: true, signal: listening.signal });
    return () => listening.abort();
  }, [schedule]);

  function reveal() {
    if (!shown) setShown(true);
    schedule();
  }
  const revealFor = ({ target }: { target: EventTarget }) => isInsideDrawingArea(target) || reveal();
  function hide() {
    clearTimeout(timer.current);
    setShown(false);
  }

  return {
    visible: shown,
    stageProps: {
      onPointerDownCapture(event) {
        shownAtPress.current = shown;
        if (isInsideDrawingArea(event.target)) {
          drawingPointers.current.add(event.pointerId);
          clearTimeout(timer.current);
        }
        tapOnlyReveals.current = !shown && isTouch(event) && isInside(event.target, TILE);
      },
      onClickCapture(event) {
        if (!tapOnlyReveals.current) return;
        tapOnlyReveals.current = false;
        event.stopPropagation();
        reveal();
      },
      onClick({ target }) {
        if (!hides || isInsideDrawingArea(target) || isInside(target, PRESSABLE)) return;
        if (shownAtPress.current) hide();
        else reveal();
      },
      onFocus: revealFor,
      onKeyDown: revealFor,
      onPointerMove: (event) => isTouch(event) || revealFor(event),
      onPointerLeave(event) {
        if (
          !hides ||
          isTouch(event) ||
          drawingPointers.current.size > 0 ||
          isInside(event.relatedTarget, "[data-call-feedback]")
        )
          return;
        pointerInChrome.current = false;
        hide();
      },
    },
    chromeProps: {
      "data-call-chrome": "",
      onPointerEnter(event) {
        if (isTouch(event)) return;
        pointerInChrome.current = true;
        reveal();
      },
      onPointerLeave() {
        pointerInChrome.current = false;
        schedule();
      },
      onBlur: schedule,
    },
  };
}

function isTouch({ pointerType }: PointerEvent): boolean {
  return pointerType === "touch";
}

/** There, whatever was tapped last counts as hovered. */
function isTouchScreen(): boolean {
  return matchMedia("(pointer: coarse)").matches;
}

function isInside(target: EventTarget | null, selector: string): boolean {
  return target instanceof Element && target.closest(selector) !== null;
}
