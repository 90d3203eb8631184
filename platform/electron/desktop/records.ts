import { underTest } from "../mode.ts";

/** What the host has asked of the desktop and nobody can see. Tests read it through the control channel. */
export const records = {
  badgeCount: 0,
  openAtLogin: false,
  openedLinks: [] as string[],
  dialogs: [] as { kind: "error" | "save"; text: string }[],
  /** Errors that nothing caught, in the host or in a page. */
  uncaught: [] as string[],
};

export function recordUncaught(description: string): void {
  if (underTest) records.uncaught.push(description);
}
