/*
 * Follows pointers on the drawing and keeps the stroke being drawn, the zoom and the touching
 * fingers. A press starts a stroke, moves extend it and send previews at intervals, and the
 * release sends the whole mark as one command. The stroke lives in a small store, not in React
 * state, so moves don't render the whole layer. A second finger drops the stroke and starts a
 * pinch, which works even for those who may not draw.
 */
import { type PointerEvent, useEffect, useRef, useState } from "react";
import { createStore } from "zustand/vanilla";
import { newClientRequestId } from "../../../core/requests/clientRequestId.ts";
import type { DrawingSession } from "../DrawingSession.ts";
import type { DrawingMark, DrawingPoint, Size } from "../markRules.ts";
import {
  extendMark,
  type HeldTool,
  type Pinch,
  pinchedViewport,
  pinchOf,
  pointWithin,
  WHOLE_DRAWING,
} from "./strokeRules.ts";

interface DrawingInputs {
  session: DrawingSession;
  held: HeldTool;
  canDraw: boolean;
  size: Size;
  /** Where the user wants to write, or nowhere any more. */
  onWriteAt(point: DrawingPoint | null): void;
}

const PREVIEW_SPACING_MS = 100;
const LASER_SPACING_MS = 65;

/** Turns what a mouse, a pen or fingers do on the drawing into marks. Two fingers zoom, and draw nothing. */
export function useDrawingInput({ session, held, canDraw, size, onWriteAt }: DrawingInputs) {
  /** Apart from the view's state: a stroke redraws itself alone. */
  const [stroke] = useState(() => createStore(() => ({ mark: null as DrawingMark | null })));
  const [viewport, setViewport] = useState(WHOLE_DRAWING);
  // Fingers now down, by pointer id, in the order they came.
  const touches = useRef(new Map<number, DrawingPoint>());
  // The fingers and the zoom as they were when the pinch began; null when there is none.
  const pinch = useRef<{ start: Pinch; viewport: typeof viewport } | null>(null);
  // One clock for both laser points and previews.
  const sentAt = useRef(0);
  const dropStroke = () => stroke.setState({ mark: null });

  // Losing the right to draw discards a half-made stroke without sending it.
  useEffect(() => {
    if (!canDraw) stroke.setState({ mark: null });
  }, [canDraw, stroke]);

  // Takes the slot when it answers true, so ask only when ready to send. After a send at 1000 with
  // a spacing of 100, a call at 1080 is refused and one at 1101 passes.
  function isDue(spacing: number): boolean {
    const now = performance.now();
    if (now - sentAt.current <= spacing) return false;
    sentAt.current = now;
    return true;
  }

  function startPinch(event: PointerEvent): boolean {
    if (event.pointerType !== "touch") return false;
    touches.current.set(event.pointerId, { x: event.clientX, y: event.clientY });
    event.currentTarget.setPointerCapture(event.pointerId);
    const start = pinchOf([...touches.current.values()]);
    // A single finger is no pinch, and goes on to draw like a mouse.
    if (!start) return false;
    pinch.current = { start, viewport };
    dropStroke();
    // Closes a text form that the first finger may have opened.
    onWriteAt(null);
    return true;
  }

  /** Whether the finger was one of two. */
  function endTouch({ pointerId }: PointerEvent): boolean {
    // Read before the finger is removed, since that may end the pinch.
    const wasPinching = pinch.current !== null;
    touches.current.delete(pointerId);
    if (touches.current.size < 2) pinch.current = null;
    return wasPinching;
  }

  const handlers = {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      // `startPinch` comes first, as it must record each finger whether or not the user may draw.
      if (startPinch(event) || !canDraw || event.button !== 0) return;
      const { tool, color, width } = held;
      if (tool === "cursor") return;
      if (tool === "eraser") {
        const mark = event.target instanceof Element ? event.target.closest<SVGElement>("[data-own-mark]") : null;
        const id = mark?.dataset.ownMark;
        if (id) session.command({ type: "remove", id });
        return;
      }
      event.preventDefault();
      const point = pointOf(event);
      if (tool === "laser") return session.point(point);
      if (tool === "text") return onWriteAt(point);
      // Capture keeps the moves and the release coming here after the pointer leaves the drawing.
      event.currentTarget.setPointerCapture(event.pointerId);
      // Starts with the same point twice, so that a press without a move still has two ends. A
      // rectangle then replaces the second point, while a pen adds more.
      const mark = { id: newClientRequestId(), author: session.self, tool, color, width, points: [point, point] };
      stroke.setState({ mark });
    },
    onPointerMove(event: PointerEvent<HTMLElement>) {
      const at = { x: event.clientX, y: event.clientY };
      if (touches.current.has(event.pointerId)) touches.current.set(event.pointerId, at);
      const now = pinch.current && pinchOf([...touches.current.values()]);
      if (pinch.current && now) {
        // Reckons from the start of the pinch, so small errors don't add up over the moves.
        // Fingers that go from 100 to 200 apart turn scale 1 into 2, and a drawing 800 wide may
        // then shift by up to 400 either way.
        setViewport(pinchedViewport(pinch.current.start, now, pinch.current.viewport, size));
        return;
      }
      if (!canDraw) return;
      if (held.tool === "laser" && isDue(LASER_SPACING_MS)) session.point(pointOf(event));
      const { mark } = stroke.getState();
      if (!mark) return;
      const longer = extendMark(mark, pointOf(event));
      stroke.setState({ mark: longer });
      // The user's own view has each step already; others get a preview at intervals.
      if (isDue(PREVIEW_SPACING_MS)) session.preview(longer);
    },
    onPointerUp(event: PointerEvent) {
      const { mark } = stroke.getState();
      // `endTouch` must run first even without a mark, or a lifted finger would stay in `touches`.
      if (endTouch(event) || !mark) return;
      dropStroke();
      session.command({ type: "add", mark });
    },
    onPointerCancel(event: PointerEvent) {
      // A cancelled pointer sends nothing: the stroke is lost, not finished.
      endTouch(event);
      dropStroke();
    },
  };
  return { stroke, viewport, showAll: () => setViewport(WHOLE_DRAWING), handlers };
}

/**
 * The measured rectangle includes zoom and shift, so shares are right at any scale. With a left
 * edge at 100 and a width of 800, a press at 300 gives x 0.25.
 */
function pointOf({ currentTarget, clientX, clientY }: PointerEvent<HTMLElement>): DrawingPoint {
  return pointWithin(currentTarget.getBoundingClientRect(), { x: clientX, y: clientY });
}
