import type { BrowserWindow } from "electron";
import { asRecord, isInteger } from "../../shared/untrusted.ts";
import type { HostLog } from "../services/services.ts";

/** In memory only, and apart from the main window's storage. */
export const MINI_WINDOW_PARTITION = "velmo-call-mini";

const MINI_WINDOW_LOAD_TIMEOUT_MS = 15_000;
const MINI_WINDOW_STABLE_MS = 60_000;
const MINI_WINDOW_IDLE_MS = 30_000;
const RECOVERY_DELAYS_MS = [250, 1000, 4000];

/** A load that another navigation took over. */
const ERR_ABORTED = -3;

export interface MiniWindowLifecycle {
  load(): void;
  /** Destroys the window after the delay, unless it is showing a call by then. */
  retire(delayMs?: number): void;
  dispose(): void;
}

interface LifecycleOptions {
  load(): Promise<void>;
  hasActiveCall(): boolean;
  isQuitting(): boolean;
  /** Recovery has given up, and the window is about to be destroyed. */
  onUnavailable(): void;
  log: HostLog;
}

type TimerName = "load" | "stable" | "recovery" | "idle";

/** Reloads the compact window's page when it fails, three times at most, and destroys a window that stays hidden. */
export function manageMiniWindow(window: BrowserWindow, options: LifecycleOptions): MiniWindowLifecycle {
  const { log } = options;
  const timers = new Map<TimerName, NodeJS.Timeout>();
  let disposed = false;
  let failed = false;
  let attempts = 0;
  // Keeps the late rejection of an earlier load from counting against the current one.
  let generation = 0;

  const isOver = () => disposed || window.isDestroyed() || options.isQuitting();
  const isNeeded = () => window.isVisible() && options.hasActiveCall();

  function arm(name: TimerName, delayMs: number, action: () => void): void {
    clear(name);
    if (isOver()) return;
    const fire = () => {
      timers.delete(name);
      if (!isOver()) action();
    };
    timers.set(name, setTimeout(fire, delayMs).unref());
  }

  function clear(...names: TimerName[]): void {
    for (const name of names) {
      clearTimeout(timers.get(name));
      timers.delete(name);
    }
  }

  async function load(): Promise<void> {
    if (isOver()) return;
    failed = false;
    const started = ++generation;
    arm("load", MINI_WINDOW_LOAD_TIMEOUT_MS, () => fail("load-timeout"));
    try {
      await options.load();
    } catch (error) {
      const { code, errno } = asRecord(error);
      if (started === generation && code !== "ERR_ABORTED" && errno !== ERR_ABORTED) fail("load-failed");
    }
  }

  function fail(reason: string, exitCode?: number): void {
    if (isOver()) return;
    failed = true;
    clear("load", "stable");
    if (timers.has("recovery")) return;
    log.warn("[mini-window] renderer unavailable", {
      reason,
      exitCode: isInteger(exitCode) ? exitCode : null,
      visible: window.isVisible(),
      attempt: attempts,
    });
    // Always from a timer: loading inside the handler of a page's end can bring the whole shell down.
    if (isNeeded()) arm("recovery", RECOVERY_DELAYS_MS[attempts] ?? 0, recover);
    else retire();
  }

  function recover(): void {
    if (!isNeeded()) return retire();
    if (attempts < RECOVERY_DELAYS_MS.length) {
      attempts += 1;
      return void load();
    }
    log.error("[mini-window] recovery exhausted");
    options.onUnavailable();
    window.destroy();
  }

  function retire(delayMs = 0): void {
    arm("idle", delayMs, () => {
      if (!isNeeded()) window.destroy();
    });
  }

  function dispose(): void {
    disposed = true;
    clear(...timers.keys());
  }

  window.webContents.on("render-process-gone", (_event, { reason, exitCode }) => {
    generation += 1;
    fail(reason, exitCode);
  });
  window.webContents.on("did-fail-load", (_event, code, _description, _url, isMainFrame) => {
    if (isMainFrame && code !== ERR_ABORTED) fail("load-failed", code);
  });
  window.webContents.on("did-finish-load", () => {
    // The browser's error page finishes loading too.
    if (failed) return;
    clear("load", "recovery");
    if (attempts === 0) return;
    log.info("[mini-window] renderer reloaded", { attempt: attempts });
    arm("stable", MINI_WINDOW_STABLE_MS, () => (attempts = 0));
  });
  window.on("show", () => {
    clear("idle");
    if (failed || window.webContents.isCrashed()) fail("crashed-on-show");
  });
  window.on("hide", () => retire(failed ? 0 : MINI_WINDOW_IDLE_MS));
  window.on("closed", dispose);

  return { load: () => void load(), retire, dispose };
}
