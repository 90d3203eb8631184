import type { Point, Size } from "../../look/overlays/placement.ts";

const ROOM_FOR_MENU = { width: 292, height: 170 };
const WINDOW_MARGIN = 12;

/** The upper left corner of the menu: beside the button, and inside the window however small that is. */
export function profileMenuPosition(button: { right: number; bottom: number }, window: Size): Point {
  return {
    x: Math.min(button.right + 10, Math.max(WINDOW_MARGIN, window.width - ROOM_FOR_MENU.width)),
    y: Math.max(WINDOW_MARGIN, Math.min(button.bottom - 150, window.height - ROOM_FOR_MENU.height)),
  };
}
