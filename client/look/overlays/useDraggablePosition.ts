import { useRef, useState, type KeyboardEvent, type PointerEvent } from "react";
import type { Point } from "./placement.ts";

const KEY_STEP = 0.05;

export const ARROW_DIRECTIONS: Readonly<Record<string, Point>> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
};

/**
 * For an absolutely placed box that the user moves within its parent. The position is the share of the free space to
 * its left and above it, so it stays wholly inside whatever the two sizes become.
 */
export function useDraggablePosition<Box extends HTMLElement = HTMLDivElement>(initial: Point = { x: 1, y: 1 }) {
  const ref = useRef<Box>(null);
  const [position, setPosition] = useState(initial);
  /** `zero` is where the pointer would be with the box in the top left corner. */
  const drag = useRef<{ zero: Point; free: Point } | null>(null);
  const moveTo = (x: number, y: number) => setPosition({ x: clampShare(x), y: clampShare(y) });
  const endDrag = () => void (drag.current = null);

  const grip = {
    onPointerDown(event: PointerEvent) {
      const box = ref.current?.getBoundingClientRect();
      const room = ref.current?.parentElement?.getBoundingClientRect();
      if (!box || !room) return;
      event.preventDefault();
      event.stopPropagation();
      drag.current = {
        zero: { x: event.clientX - (box.left - room.left), y: event.clientY - (box.top - room.top) },
        free: { x: Math.max(room.width - box.width, 1), y: Math.max(room.height - box.height, 1) },
      };
      event.currentTarget.setPointerCapture(event.pointerId);
    },
    onPointerMove(event: PointerEvent) {
      if (!drag.current) return;
      event.stopPropagation();
      const { zero, free } = drag.current;
      moveTo((event.clientX - zero.x) / free.x, (event.clientY - zero.y) / free.y);
    },
    onPointerUp: endDrag,
    onLostPointerCapture: endDrag,
    onKeyDown(event: KeyboardEvent) {
      const direction = ARROW_DIRECTIONS[event.key];
      if (!direction) return;
      event.preventDefault();
      event.stopPropagation();
      moveTo(position.x + direction.x * KEY_STEP, position.y + direction.y * KEY_STEP);
    },
  };
  const [left, top] = [`${position.x * 100}%`, `${position.y * 100}%`];
  return { ref, position, moveTo, grip, style: { left, top, transform: `translate(-${left}, -${top})` } };
}

function clampShare(share: number): number {
  return Math.min(Math.max(share, 0), 1);
}
