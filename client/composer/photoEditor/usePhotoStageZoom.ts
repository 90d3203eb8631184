import { type PointerEvent, type RefObject, useEffect, useEffectEvent, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { bounded } from "./cropRules.ts";

export interface PhotoStageZoom {
  zoom: number;
  panning: boolean;
  /** What lies under `around`, or in the middle of the stage, stays there. */
  zoomTo(factor: number, around?: ClientPoint): void;
  reset(): void;
  /** True when the press pans, and so is not the tool's. */
  start(press: PointerEvent, inTool: boolean): boolean;
  move(pointer: PointerEvent): void;
  end(): void;
}

interface ClientPoint {
  clientX: number;
  clientY: number;
}

type PinchEvent = Event & ClientPoint & { scale: number };
type ElementRef = RefObject<HTMLElement | null>;

export const MAX_ZOOM = 4;
const MIDDLE_BUTTON = 1;
const WHEEL_LINE_PX = 16;
const WHEEL_SPEED = 0.002;
const PINCH_SPEED = 0.012;

/** Zooms `content` inside the scrolling `stage`; the content's size has to follow `zoom`. */
export function usePhotoStageZoom(stage: ElementRef, content: ElementRef, enabled: boolean): PhotoStageZoom {
  const [zoom, setZoom] = useState(1);
  const [panning, setPanning] = useState(false);
  const panOrigin = useRef<{ x: number; y: number } | null>(null);
  const space = useRef({ held: false, used: false });
  const zoomAtPinch = useRef(1);

  function zoomTo(factor: number, around?: ClientPoint) {
    const [scroller, box] = [stage.current, content.current];
    if (!enabled || !scroller || !box) return;
    const frame = scroller.getBoundingClientRect();
    const x = around?.clientX ?? frame.x + frame.width / 2;
    const y = around?.clientY ?? frame.y + frame.height / 2;
    const before = box.getBoundingClientRect();
    flushSync(() => setZoom(bounded(factor, 1, MAX_ZOOM)));
    const after = box.getBoundingClientRect();
    scroller.scrollBy(
      Math.round(after.x + ((x - before.x) / before.width) * after.width - x),
      Math.round(after.y + ((y - before.y) / before.height) * after.height - y),
    );
  }

  function start(press: PointerEvent, inTool: boolean) {
    const scroller = stage.current;
    if (!enabled || !scroller || zoom === 1 || press.button > MIDDLE_BUTTON) return false;
    if (inTool && !space.current.held && press.button !== MIDDLE_BUTTON) return false;
    press.preventDefault();
    scroller.setPointerCapture(press.pointerId);
    space.current.used ||= space.current.held;
    panOrigin.current = { x: press.clientX + scroller.scrollLeft, y: press.clientY + scroller.scrollTop };
    setPanning(true);
    return true;
  }

  function move({ clientX, clientY }: PointerEvent) {
    const origin = panOrigin.current;
    if (origin) stage.current?.scrollTo(origin.x - clientX, origin.y - clientY);
  }

  function end() {
    panOrigin.current = null;
    setPanning(false);
  }

  const onWheel = useEffectEvent((event: WheelEvent, scroller: HTMLElement) => {
    if (!enabled) return;
    event.preventDefault();
    const { deltaX, deltaY, ctrlKey, shiftKey } = event;
    if (!ctrlKey && (shiftKey || Math.abs(deltaX) > Math.abs(deltaY))) {
      return scroller.scrollBy(deltaX || deltaY, shiftKey ? 0 : deltaY);
    }
    const unit = [1, WHEEL_LINE_PX, scroller.clientHeight][event.deltaMode] ?? 1;
    // A pinch on a touchpad arrives as the wheel with Ctrl.
    zoomTo(zoom * Math.exp(-deltaY * unit * (ctrlKey ? PINCH_SPEED : WHEEL_SPEED)), event);
  });

  const onPinch = useEffectEvent((event: PinchEvent) => {
    event.preventDefault();
    if (event.type === "gesturestart") zoomAtPinch.current = zoom;
    else zoomTo(zoomAtPinch.current * event.scale, event);
  });

  const onSpace = useEffectEvent((event: KeyboardEvent, scroller: HTMLElement) => {
    const { target } = event;
    if (event.code !== "Space" || !(target instanceof Element)) return;
    const held = event.type === "keydown" && !target.closest("input, textarea, [contenteditable]");
    // A space that moved the picture must not also press the button that has the focus.
    if (held ? scroller.contains(target) : space.current.used) event.preventDefault();
    space.current = { held, used: held && space.current.used };
  });

  const onBlur = useEffectEvent(() => {
    space.current = { held: false, used: false };
    end();
  });

  useEffect(() => {
    const scroller = stage.current;
    if (!scroller) return;
    const listening = new AbortController();
    const { signal } = listening;
    scroller.addEventListener("wheel", (event) => onWheel(event, scroller), { signal, passive: false });
    for (const type of ["gesturestart", "gesturechange"]) {
      scroller.addEventListener(type, (event) => onPinch(event as PinchEvent), { signal });
    }
    for (const type of ["keydown", "keyup"] as const) {
      addEventListener(type, (event) => onSpace(event, scroller), { signal, capture: true });
    }
    addEventListener("blur", () => onBlur(), { signal });
    return () => listening.abort();
  }, [stage]);

  return { zoom, panning, zoomTo, reset: () => setZoom(1), start, move, end };
}
