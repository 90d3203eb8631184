import { spawn } from "node:child_process";
import { EventEmitter } from "node:events";
import { mayProceed } from "../cancellable.ts";
import { chromium } from "../chromium/chromium.ts";
import { records } from "../desktop/records.ts";
import { RELAUNCH_EXIT_CODE } from "../mode.ts";
import { openWindows } from "../windows/openWindows.ts";
import { getPath, manifest, setPath } from "./paths.ts";
import { requestLock } from "./singleInstance.ts";

class App extends EventEmitter {
  readonly isPackaged = false;
  readonly commandLine = { appendSwitch: (name: string, value: string) => chromium.addSwitch(`--${name}=${value}`) };
  readonly getPath = getPath;
  readonly setPath = setPath;
  /** Only kept: the installed Chromium sends its own. */
  userAgentFallback = "";

  #phase: "running" | "quitting" | "exiting" = "running";
  #relaunch = false;

  setName(name: string): void {
    manifest.name = name;
  }

  getVersion(): string {
    return manifest.version;
  }

  /** Chromium starts with the first window, so there is nothing to wait for but the end of the main module. */
  whenReady(): Promise<void> {
    return new Promise((resolve) => setImmediate(resolve));
  }

  requestSingleInstanceLock(): boolean {
    return requestLock((argv) => this.emit("second-instance", {}, argv));
  }

  quit(): void {
    if (this.#phase !== "running") return;
    this.#phase = "quitting";
    if (mayProceed(this, "before-quit") && closeEveryWindow() && mayProceed(this, "will-quit")) this.exit(0);
    else this.#phase = "running";
  }

  /** Unlike the real one it returns: Chromium needs a moment to write its storage to the disk. */
  exit(code = 0): void {
    if (this.#phase === "exiting") return;
    this.#phase = "exiting";
    void chromium.close().then(() => (this.#relaunch ? startAgain() : process.exit(code)));
  }

  relaunch(): void {
    this.#relaunch = true;
  }

  /** Called by the window that was the last. */
  noteAllWindowsClosed(): void {
    if (this.#phase === "running" && !this.emit("window-all-closed")) this.quit();
  }

  setBadgeCount(count: number): boolean {
    records.badgeCount = count;
    return true;
  }

  setLoginItemSettings({ openAtLogin }: { openAtLogin: boolean }): void {
    records.openAtLogin = openAtLogin;
  }

  /** The system is not told: it would start the host without its environment. Pass a link as an argument instead. */
  setAsDefaultProtocolClient(): boolean {
    return false;
  }

  isHidden(): boolean {
    return false;
  }

  getAppMetrics(): [] {
    return [];
  }

  // These concern the Dock and the task bar, where the windows count as Chromium's.
  show(): void {}
  focus(): void {}
  setAppUserModelId(): void {}
}

export const app = new App();

function closeEveryWindow(): boolean {
  return [...openWindows].every((window) => {
    window.close();
    return window.isDestroyed();
  });
}

function startAgain(): never {
  if (process.connected) process.exit(RELAUNCH_EXIT_CODE);
  // After the listener that gives up the single-instance lock.
  process.on("exit", () => spawn(process.execPath, process.argv.slice(1), { detached: true, stdio: "ignore" }));
  process.exit(0);
}
