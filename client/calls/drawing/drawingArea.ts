/** For an element whose input is drawing: the chrome around it neither shows nor fades for that. */
export const DRAWING_AREA = { "data-call-drawing": "" };

export function isInsideDrawingArea(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest("[data-call-drawing]") !== null;
}
