/*
 * Holds the list of displays and answers questions about them at once, without asking Chromium.
 * Until learnDisplays has replaced the whole list, the answers describe one assumed display of
 * 1920 by 1080.
 */
import type { Display, Rectangle } from "electron";
import { EventEmitter } from "node:events";
import type { DevTools } from "../chromium/devTools.ts";

type KnownDisplay = Pick<Display, "id" | "bounds" | "workArea" | "scaleFactor" | "rotation">;

const USUAL_AREA = { x: 0, y: 0, width: 1920, height: 1080 };
const USUAL_DISPLAY = { id: 1, bounds: USUAL_AREA, workArea: USUAL_AREA, scaleFactor: 1, rotation: 0 };

/** The primary one first. */
let displays: [KnownDisplay, ...KnownDisplay[]] = [USUAL_DISPLAY];

export const screen = Object.assign(new EventEmitter(), {
  getAllDisplays: () => displays,
  getPrimaryDisplay: () => displays[0],
  // A later display wins only with a strictly larger overlap, so an area that touches none of them
  // gives the primary one.
  getDisplayMatching: (area: Rectangle) =>
    displays.reduce((best, next) => (overlap(next.bounds, area) > overlap(best.bounds, area) ? next : best)),
});

/** Once, at the start. An older Chromium does not tell, and the usual display stays. */
export async function learnDisplays(browser: DevTools): Promise<void> {
  const { screenInfos } = await browser.send("Emulation.getScreenInfos").catch(() => ({ screenInfos: [] }));
  // The sort is stable: the others keep Chromium's order behind the primary display. Ids are
  // places in this order, counted from 1.
  const [primary, ...others] = screenInfos
    .toSorted((a, b) => Number(b.isPrimary) - Number(a.isPrimary))
    .map((info, index) => ({
      id: index + 1,
      bounds: { x: info.left, y: info.top, width: info.width, height: info.height },
      workArea: { x: info.availLeft, y: info.availTop, width: info.availWidth, height: info.availHeight },
      scaleFactor: info.devicePixelRatio,
      rotation: info.orientation.angle,
    }));
  if (primary) displays = [primary, ...others];
}

function overlap(a: Rectangle, b: Rectangle): number {
  const width = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x);
  const height = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y);
  // Each side is held at 0 first, since two negative sides would multiply to a positive area.
  // Spans from 0 to 100 and from 150 to 250 give -50, and so no overlap.
  return Math.max(0, width) * Math.max(0, height);
}
