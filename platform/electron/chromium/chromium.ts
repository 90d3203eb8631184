import { EventEmitter } from "node:events";
import { existsSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { ADDRESS_BAR_FEATURES, CALM_FAKE_DEVICES, SHORT_VISITS } from "../../../scripts/chromium.ts";
import { standInFolder } from "../app/paths.ts";
import { underTest } from "../mode.ts";
import { interceptRequests } from "../network/interceptor.ts";
import { startSocketProxy } from "../network/socketProxy.ts";
import { learnDisplays } from "../windows/screen.ts";
import { type ChromiumProcess, passToRunningChromium, startChromium } from "./chromiumProcess.ts";
import { type DevTools, unlessGone } from "./devTools.ts";

/** One page of Chromium in a window of its own. It stands still until it is told to run. */
export interface Target {
  id: string;
  page: DevTools;
  browser: DevTools;
}

const UNLOAD_WAIT_MS = 2000;

const DISABLED_FEATURES = [
  // Calls to this computer are put to the host's permission handler instead.
  "LocalNetworkAccessChecks",
  // A page that came back from this cache would not announce its script worlds again.
  "BackForwardCache",
  // Casting, and pages of its own that Chromium loads in advance for seconds of processor time.
  "MediaRouter",
  "PreloadTopChromeWebUI",
  ...ADDRESS_BAR_FEATURES,
];

const SWITCHES = [
  `--disable-features=${DISABLED_FEATURES.join(",")}`,
  "--disable-extensions",
  "--disable-default-apps",
  "--disable-search-engine-choice-screen",
  "--hide-crash-restore-bubble",
  // The host decides about popups.
  "--disable-popup-blocking",
  // No warning bar about these switches, and no question about the system's keyring.
  "--test-type",
  "--password-store=basic",
  "--use-mock-keychain",
];

const TEST_SWITCHES = [
  "--headless",
  "--no-startup-window",
  "--disable-gpu",
  "--disable-dev-shm-usage",
  "--mute-audio",
  "--screen-info={1920x1080}{1280x720}",
  ...CALM_FAKE_DEVICES,
  ...SHORT_VISITS,
  "--remote-debugging-port=0",
];

/** An application does not offer to translate itself, or to remember what was typed into it. */
const PREFERENCES = {
  translate: { enabled: false },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
};

/** The one Chromium behind all windows. "popup" is a window that a page opened; "gone" an end that nobody asked for. */
class Chromium extends EventEmitter<{ popup: [Target, openerId: string]; gone: [failure: string] }> {
  #hostSwitches: string[] = [];
  #process: ChromiumProcess | undefined;
  #opening: Promise<unknown> = Promise.resolve();
  #takeNextTarget: ((target: Target) => void) | null = null;
  #unloading = new Set<Promise<unknown>>();
  #closing = false;

  addSwitch(text: string): void {
    this.#hostSwitches.push(text);
  }

  profileFolder(): string {
    return standInFolder("chromium");
  }

  /** One at a time: a window that is opened from the command line can be told only by being the next. */
  openWindow(url: string): Promise<Target> {
    const opened = this.#opening.then(async () => {
      const { promise, resolve } = Promise.withResolvers<Target>();
      this.#takeNextTarget = resolve;
      await this.#askForWindow(url);
      return promise;
    });
    this.#opening = opened;
    opened.catch((error: Error) => this.#reportEnd(error.message));
    return opened;
  }

  closeWindow({ id, browser, page }: Target): void {
    const unloaded = new Promise((resolve) => page.on("close", resolve));
    this.#unloading.add(unloaded);
    void unloaded.then(() => this.#unloading.delete(unloaded));
    browser.send("Target.closeTarget", { targetId: id }).catch(unlessGone);
  }

  async close(): Promise<void> {
    this.#closing = true;
    // A page saves its drafts while it unloads.
    await delay(0);
    await Promise.race([Promise.all(this.#unloading), this.#process?.exited, delay(UNLOAD_WAIT_MS)]);
    await this.#process?.close();
  }

  /** Only the command line can ask for a window without tabs and address bar. */
  async #askForWindow(url: string): Promise<void> {
    const profile = `--user-data-dir=${this.profileFolder()}`;
    if (underTest) {
      const { devTools } = this.#process ?? (await this.#start([profile, ...TEST_SWITCHES]));
      await devTools.send("Target.createTarget", { url, newWindow: true });
    } else if (this.#process) {
      passToRunningChromium([...SWITCHES, profile, `--app=${url}`]);
    } else {
      await this.#start([profile, `--app=${url}`]);
    }
  }

  async #start(switches: string[]): Promise<ChromiumProcess> {
    const preferences = join(standInFolder("chromium", "Default"), "Preferences");
    if (!existsSync(preferences)) writeFileSync(preferences, JSON.stringify(PREFERENCES));
    const started = startChromium([...SWITCHES, ...this.#hostSwitches, ...(await startSocketProxy()), ...switches]);
    this.#process = started;
    void started.exited.then((failure) => this.#reportEnd(failure));
    // If Chromium cannot start, its own last words say more than a command that failed.
    await this.#takeCharge(started.devTools).catch(unlessGone);
    return started;
  }

  async #takeCharge(browser: DevTools): Promise<void> {
    browser.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
      this.#place({ id: targetInfo.targetId, page: browser.session(sessionId), browser }, targetInfo.openerId);
    });
    await Promise.all([interceptRequests(browser), learnDisplays(browser)]);
    await browser.send("Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: "page" }],
    });
  }

  #place(target: Target, openerId?: string): void {
    if (openerId) return void this.emit("popup", target, openerId);
    const take = this.#takeNextTarget;
    this.#takeNextTarget = null;
    if (take) take(target);
    // A window of the browser's own, such as its developer tools.
    else target.page.send("Runtime.runIfWaitingForDebugger").catch(unlessGone);
  }

  #reportEnd(failure: string): void {
    if (!this.#closing) this.emit("gone", failure);
  }
}

export const chromium = new Chromium();
