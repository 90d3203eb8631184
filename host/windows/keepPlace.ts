import { readFileSync } from "node:fs";
import { join } from "node:path";
import { type BrowserWindow, type Rectangle, screen } from "electron";
import { clamp, messageOf } from "../../shared/untrusted.ts";
import { atomicWrite } from "../files/atomicWrite.ts";
import type { HostState } from "../hostState.ts";

/** Puts the window where the last run left it, and remembers its place for the next one. */
export function keepPlace({ profile, log }: HostState, window: BrowserWindow): void {
  const file = join(profile.userDataDir, "main-window.json");
  let last: { bounds?: Rectangle; maximized?: boolean } = {};
  try {
    last = JSON.parse(readFileSync(file, "utf8")) as typeof last;
  } catch {
    // The first start, or a damaged file.
  }
  putInSight(window, last.bounds ?? window.getBounds());
  if (last.maximized) window.maximize();

  function keep(): void {
    try {
      atomicWrite(file, JSON.stringify({ bounds: window.getNormalBounds(), maximized: window.isMaximized() }));
    } catch (error) {
      log.warn("[desktop] window place not kept", { error: messageOf(error) });
    }
  }
  window.on("close", keep);
  // Windows shuts down without closing them.
  window.on("session-end", keep);
}

/** As near to these bounds as their display allows: on a small laptop, the composer would lie behind the task bar. */
export function putInSight(window: BrowserWindow, bounds: Rectangle): void {
  const { workArea: area } = screen.getDisplayMatching(bounds);
  const width = Math.min(bounds.width, area.width);
  const height = Math.min(bounds.height, area.height);
  const x = clamp(bounds.x, area.x, area.x + area.width - width);
  const y = clamp(bounds.y, area.y, area.y + area.height - height);
  window.setMinimumSize(Math.min(1100, area.width), Math.min(720, area.height));
  window.setBounds({ x, y, width, height });
}
