import type { Rectangle } from "electron";
import { isRecord } from "../../shared/untrusted.ts";

/** The whole screen that was last shared. A single window can never be controlled. */
export interface RemoteControlCapture {
  kind: "screen";
  displayId: string;
  bounds: Rectangle;
}

/** A display as the input helper lists it, in physical pixels. The helper gets it back untouched. */
export type NativeDisplay = Rectangle & { id: string };

const SIDES = ["x", "y", "width", "height"] as const;

/** The systems whose input can be controlled. A trial on Linux passes for Windows. */
export type ControlledPlatform = "darwin" | "win32";

/** The helper's display that shows the shared screen. On Windows nothing but its place tells which one that is. */
export function selectNativeDisplay(
  displays: unknown[],
  capture: RemoteControlCapture | null,
  platform: ControlledPlatform,
  toPhysicalRect: (bounds: Rectangle) => Rectangle,
): NativeDisplay | null {
  if (!capture?.displayId) return null;
  const known = displays.filter(isRecord) as unknown as NativeDisplay[];
  if (platform === "darwin") return known.find(({ id }) => id === capture.displayId) ?? null;
  const place = toPhysicalRect(capture.bounds);
  const [display, ...others] = known.filter((candidate) => SIDES.every((side) => candidate[side] === place[side]));
  return others.length === 0 ? (display ?? null) : null;
}

export function isSameCapture(first: RemoteControlCapture | null, second: RemoteControlCapture | null): boolean {
  return JSON.stringify(first) === JSON.stringify(second);
}
