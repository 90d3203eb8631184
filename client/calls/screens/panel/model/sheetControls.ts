import type { DrawingControls } from "./useDrawing.ts";
import type { Fullscreen } from "./useFullscreen.ts";

export type SheetControls = ReturnType<typeof sheetControls>;

/** One person on the whole screen hides the sheet, so opening it takes their place. */
export function sheetControls(drawing: DrawingControls, fullscreen: Fullscreen) {
  const isOpen = drawing.sheetShown && fullscreen.target?.kind !== "participant";
  /** Makes one where there is none. Tells whether it is open. */
  async function openDrawingSheet(): Promise<boolean> {
    const isOpened = await drawing.openSheet();
    if (isOpened) fullscreen.showSharedSurface();
    return isOpened;
  }
  return {
    isOpen,
    openDrawingSheet,
    toggleDrawingSheetTile: () => (isOpen ? drawing.showScreen() : void openDrawingSheet()),
  };
}
