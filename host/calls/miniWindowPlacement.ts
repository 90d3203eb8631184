import type { BrowserWindow, Point, Rectangle, Size } from "electron";

export const MINI_WINDOW_DEFAULT_SIZE: Size = { width: 380, height: 300 };
export const MINI_WINDOW_SIZE_LIMITS = { minWidth: 320, minHeight: 250, maxWidth: 520, maxHeight: 420 };
const EDGE_DISTANCE = 16;
/** Below it the main window's composer, with what one has just written, stays in sight and in reach. */
const BOTTOM_DISTANCE = 240;

export function getBottomRightWindowPosition(workArea: Rectangle, size: Size): Point {
  return {
    x: workArea.x + Math.max(0, workArea.width - size.width - EDGE_DISTANCE),
    y: workArea.y + Math.max(0, workArea.height - size.height - BOTTOM_DISTANCE),
  };
}

/** A size that the user chose is kept; one outside the limits, as after full screen, is reset. */
export function applyMiniWindowLayout(window: BrowserWindow): void {
  const { minWidth, minHeight, maxWidth, maxHeight } = MINI_WINDOW_SIZE_LIMITS;
  window.setMinimumSize(minWidth, minHeight);
  window.setMaximumSize(maxWidth, maxHeight);
  const { width, height } = window.getBounds();
  if (width < minWidth || width > maxWidth || height < minHeight || height > maxHeight) {
    window.setSize(MINI_WINDOW_DEFAULT_SIZE.width, MINI_WINDOW_DEFAULT_SIZE.height, true);
  }
}

/** Above other applications, those in full screen included, on every workspace. */
export function floatAboveEverything(window: BrowserWindow): void {
  window.setFocusable(true);
  window.setAlwaysOnTop(true, "screen-saver");
  window.setVisibleOnAllWorkspaces(true, { visibleOnFullScreen: true, skipTransformProcessType: true });
}
