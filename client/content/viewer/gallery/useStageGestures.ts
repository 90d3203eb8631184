import { useRef, useState, type PointerEvent } from "react";
import { isDownwardSwipe, swipeCloses } from "../viewerRules.ts";

interface Press {
  readonly pointerId: number;
  readonly x: number;
  readonly y: number;
  readonly time: number;
  /** Where the stage was scrolled to, when the press moves a picture that is larger than it. */
  readonly pan?: { left: number; top: number };
}

const CAPTURE_AFTER_PX = 12;
const TAP_PX = 8;
const LONGEST_PULL = 0.55;

interface Zoom {
  readonly zoom: number;
  setZoom(zoom: number): void;
}

/** Two fingers zoom. One pans an enlarged picture; otherwise it pulls the viewer down to close it, or is a tap. */
export function useStageGestures({ zoom, setZoom }: Zoom, onTap: () => void, onSwipedAway: () => void) {
  const press = useRef<Press>(undefined);
  const fingers = useRef(new Map<number, PointerEvent>());
  /** Set while two fingers zoom. */
  const zoomPerPixel = useRef(0);
  const [swipeOffset, setSwipeOffset] = useState(0);

  function travelOf({ pointerId, clientX, clientY }: PointerEvent) {
    const start = press.current;
    return start?.pointerId === pointerId ? { start, dx: clientX - start.x, dy: clientY - start.y } : undefined;
  }

  function end() {
    press.current = undefined;
    setSwipeOffset(0);
  }

  function fingerDistance(): number {
    const [one, other] = [...fingers.current.values()];
    return one && other ? Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY) : 0;
  }

  /** What the other finger does afterwards means nothing. */
  function liftFinger({ pointerId }: PointerEvent) {
    fingers.current.delete(pointerId);
    zoomPerPixel.current = 0;
  }

  const handlers = {
    onPointerDown(event: PointerEvent) {
      const { button, pointerId, clientX: x, clientY: y, timeStamp: time, currentTarget } = event;
      if (button !== 0) return;
      if (event.isPrimary) fingers.current.clear();
      fingers.current.set(pointerId, event);
      if (fingers.current.size > 1) {
        zoomPerPixel.current = zoom / fingerDistance();
        return end();
      }
      const pan = zoom > 1 ? { left: currentTarget.scrollLeft, top: currentTarget.scrollTop } : undefined;
      press.current = { pointerId, x, y, time, pan };
      if (pan) currentTarget.setPointerCapture(pointerId);
    },

    onPointerMove(event: PointerEvent) {
      if (fingers.current.has(event.pointerId)) fingers.current.set(event.pointerId, event);
      if (zoomPerPixel.current) return setZoom(zoomPerPixel.current * fingerDistance());
      const travel = travelOf(event);
      if (!travel) return;
      // A player's own controls keep the release to themselves.
      if (event.buttons === 0) return end();
      const { start, dx, dy } = travel;
      if (start.pan) return event.currentTarget.scrollTo(start.pan.left - dx, start.pan.top - dy);
      if (!isDownwardSwipe(dx, dy)) return;
      if (dy > CAPTURE_AFTER_PX) event.currentTarget.setPointerCapture(event.pointerId);
      setSwipeOffset(Math.min(dy, innerHeight * LONGEST_PULL));
    },

    onPointerUp(event: PointerEvent) {
      liftFinger(event);
      const travel = travelOf(event);
      if (!travel) return;
      const { start, dx, dy } = travel;
      end();
      if (start.pan) return;
      if (swipeCloses(dy, event.timeStamp - start.time)) onSwipedAway();
      else if (Math.abs(dx) <= TAP_PX && Math.abs(dy) <= TAP_PX) onTap();
    },

    onPointerCancel(event: PointerEvent) {
      liftFinger(event);
      end();
    },
  };

  return { swipeOffset, handlers };
}
