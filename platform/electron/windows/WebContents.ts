import type {
  BrowserWindowConstructorOptions,
  KeyboardInputEvent,
  WebPreferences,
  WindowOpenHandlerResponse,
} from "electron";
import { EventEmitter } from "node:events";
import { app } from "../app/app.ts";
import { mayProceed } from "../cancellable.ts";
import type { Target } from "../chromium/chromium.ts";
import { type DevTools, unlessGone } from "../chromium/devTools.ts";
import { toChromiumUrl, toHostUrl } from "../network/addresses.ts";
import { type Session, session } from "../network/session.ts";
import { tagUserAgent } from "../network/socketProxy.ts";
import { createPageRequests } from "../page/pageRequests.ts";
import { PreloadWorld } from "../page/PreloadWorld.ts";
import { isBlankPage } from "./blankPage.ts";
import { followConsole } from "./pageConsole.ts";

interface PopupRequest {
  url: string;
  frameName: string;
}

type PopupHandler = (request: PopupRequest) => WindowOpenHandlerResponse;
type AllowedPopup = PopupRequest & { options: BrowserWindowConstructorOptions };

const MODIFIER_BITS: Partial<Record<string, number>> = { control: 2, shift: 8 };

let lastId = 0;

/** The page of a window. Its addresses are the host's (`app://…`), whatever Chromium is told. */
export class WebContents extends EventEmitter {
  readonly id = ++lastId;
  readonly mainFrame = { url: "" };
  readonly session: Session;
  readonly world: PreloadWorld;
  readonly #ready: Promise<Target>;
  readonly #subframes = new Set<string>();
  #targetId = "";
  #is = { loading: false, crashed: false, destroyed: false };
  #load: PromiseWithResolvers<void> | null = null;
  /** One that the host has asked for and that has not come yet. */
  #crash: Promise<void> | null = null;
  #expectsNavigation = false;
  #popupHandler: PopupHandler = () => ({ action: "allow" });
  #lastPopup: { request: PopupRequest; allowed?: AllowedPopup } | null = null;

  constructor(target: Promise<Target>, preferences: WebPreferences) {
    super();
    this.session = session.fromPartition(preferences.partition ?? "");
    this.world = new PreloadWorld(preferences, createPageRequests(this));
    this.#ready = target.then(async (opened) => {
      await this.#attach(opened).catch(unlessGone);
      return opened;
    });
  }

  getURL = () => this.mainFrame.url;
  isLoading = () => this.#is.loading;
  isCrashed = () => this.#is.crashed;
  isDestroyed = () => this.#is.destroyed;

  loadURL(url: string): Promise<void> {
    this.#failLoad("ERR_ABORTED");
    const load = (this.#load = Promise.withResolvers());
    this.#is.loading = true;
    this.#command(async ({ page }) => {
      await this.#crash;
      const address = toChromiumUrl(url, this.session.partition);
      await this.session.prepareStorage(page, address);
      this.expectNavigation();
      const { errorText } = await page.send("Page.navigate", { url: address });
      if (!errorText || this.#load !== load) return;
      const errno = this.#failLoad(errorText.replace("net::", ""));
      this.emit("did-fail-load", {}, errno, errorText, url, true);
    });
    return load.promise;
  }

  send(channel: string, ...values: unknown[]): void {
    if (this.#is.destroyed) throw new Error("Object has been destroyed");
    this.world.deliver({ channel, values });
  }

  setWindowOpenHandler(handler: PopupHandler): void {
    this.#popupHandler = handler;
  }

  pasteAndMatchStyle(): void {
    this.#command(({ page }) =>
      page.send("Input.dispatchKeyEvent", { type: "keyDown", commands: ["pasteAndMatchStyle"] }),
    );
  }

  /** Letters only, pressed and never released. */
  sendInputEvent({ keyCode, modifiers = [] }: KeyboardInputEvent): void {
    const held = modifiers.reduce((bits, name) => bits | (MODIFIER_BITS[name] ?? 0), 0);
    const key = { key: keyCode, code: `Key${keyCode}`, windowsVirtualKeyCode: keyCode.charCodeAt(0) };
    this.#command(({ page }) => page.send("Input.dispatchKeyEvent", { type: "rawKeyDown", modifiers: held, ...key }));
  }

  /** What the host loads next comes into a new process, even if it does not wait for the end of this one. */
  forcefullyCrashRenderer(): void {
    this.#failLoad("ERR_FAILED");
    this.#crash = new Promise((resolve) => this.once("render-process-gone", () => resolve()));
    this.#command(({ page }) => page.send("Page.crash"));
  }

  // The focus follows the window, and zoom and developer tools are left to Chromium's own keys.
  focus(): void {}
  openDevTools(): void {}
  setZoomFactor(): void {}
  setVisualZoomLevelLimits(): void {}
  getZoomFactor = () => 1;

  // The rest is for the stand-in itself.

  /** The id by which Chromium knows both the page and its main frame. */
  get targetId(): string {
    return this.#targetId;
  }

  hasFrame(frameId: string): boolean {
    return frameId === this.#targetId || this.#subframes.has(frameId);
  }

  /** The next navigation is the host's own, or one that it has agreed to. */
  expectNavigation(): void {
    this.#expectsNavigation = true;
  }

  mayNavigate(url: string, isRedirect = false): boolean {
    if (isRedirect) return mayProceed(this, "will-redirect", { url });
    const isExpected = this.#expectsNavigation;
    this.#expectsNavigation = false;
    if (!isExpected && !mayProceed(this, "will-navigate", { url })) return false;
    this.emit("did-start-navigation", { url, isMainFrame: true, isSameDocument: false });
    return true;
  }

  mayOpenPopup(request: PopupRequest): boolean {
    const { action, overrideBrowserWindowOptions: options = {} } = this.#popupHandler(request);
    this.#lastPopup = action === "allow" ? { request, allowed: { ...request, options } } : null;
    return action === "allow";
  }

  /** Chromium has opened a window for this page. If the page did not ask beforehand, the host is asked now. */
  takeAllowedPopup(): AllowedPopup | undefined {
    if (this.#lastPopup && !this.#lastPopup.allowed) this.mayOpenPopup(this.#lastPopup.request);
    const allowed = this.#lastPopup?.allowed;
    this.#lastPopup = null;
    return allowed;
  }

  /** Spares the user Chromium's own question about something that the host has allowed. */
  async grant(permission: string): Promise<void> {
    const { browser } = await this.#ready;
    const { origin } = new URL(toChromiumUrl(this.getURL(), this.session.partition));
    await browser.send("Browser.setPermission", { permission: { name: permission }, setting: "granted", origin });
  }

  async clearBrowserCache(): Promise<void> {
    await (await this.#ready).page.send("Network.clearBrowserCache").catch(unlessGone);
  }

  async clearStorage(): Promise<void> {
    const { page } = await this.#ready;
    const { origin } = new URL(toChromiumUrl(this.getURL(), this.session.partition));
    await page.send("Storage.clearDataForOrigin", { origin, storageTypes: "all" }).catch(unlessGone);
  }

  destroy(): void {
    this.#is.destroyed = true;
    this.#failLoad("ERR_ABORTED");
    this.emit("destroyed");
    this.removeAllListeners();
  }

  #command(step: (target: Target) => Promise<unknown>): void {
    this.#ready.then(step).catch(unlessGone);
  }

  async #attach({ id, page, browser }: Target): Promise<void> {
    this.#targetId = id;
    this.#followFrames(page);
    this.#followLoading(page);
    followConsole(page, (line) => this.emit("console-message", line));
    // All at once: a page that stands still answers none of them before the last.
    await Promise.all([
      page.send("Page.enable"),
      page.send("Inspector.enable"),
      page.send("Runtime.enable"),
      page.send("Log.enable"),
      this.world.install(page, id),
      page.send("Runtime.runIfWaitingForDebugger"),
    ]);
    const { userAgent } = await browser.send("Browser.getVersion");
    await page.send("Emulation.setUserAgentOverride", { userAgent: tagUserAgent(userAgent, this.id) });
    // A test's own debugger may have let a popup run before we were listening.
    const { frame } = (await page.send("Page.getFrameTree")).frameTree;
    if (frame.url.startsWith("http")) this.#noteDocument(frame.url);
  }

  #followFrames(page: DevTools): void {
    page.on("Page.frameAttached", ({ frameId }) => this.#subframes.add(frameId));
    page.on("Page.frameNavigated", ({ frame }) => {
      if (frame.parentId || isBlankPage(frame.url)) return;
      this.#subframes.clear();
      this.#noteDocument(frame.url + (frame.urlFragment ?? ""));
    });
    page.on("Page.navigatedWithinDocument", ({ frameId, url }) => {
      if (frameId === this.#targetId) this.mainFrame.url = toHostUrl(url);
    });
    page.on("Page.windowOpen", ({ url, windowName }) => {
      const request = { url: toHostUrl(url), frameName: windowName };
      if (this.#lastPopup?.allowed?.url !== request.url) this.#lastPopup = { request };
    });
  }

  #noteDocument(chromiumUrl: string): void {
    this.#expectsNavigation = false;
    this.#is.crashed = false;
    this.mainFrame.url = toHostUrl(chromiumUrl);
  }

  #followLoading(page: DevTools): void {
    // The blank page of a new window has no address here, and its loading is no news.
    const isOwn = (frameId = this.#targetId) => frameId === this.#targetId && this.mainFrame.url !== "";
    page.on("Page.frameStartedLoading", ({ frameId }) => {
      if (isOwn(frameId)) this.#is.loading = true;
    });
    page.on("Page.domContentEventFired", () => isOwn() && this.emit("dom-ready"));
    page.on("Page.loadEventFired", () => {
      if (!isOwn()) return;
      // Otherwise the mouse's Back button would lead to the blank page.
      if (this.#load) page.send("Page.resetNavigationHistory").catch(unlessGone);
      this.#load?.resolve();
      this.#load = null;
      this.emit("did-finish-load");
    });
    page.on("Page.frameStoppedLoading", ({ frameId }) => {
      if (!isOwn(frameId)) return;
      this.#is.loading = false;
      this.emit("did-stop-loading");
    });
    page.on("Inspector.targetCrashed", () => this.#noteCrash());
  }

  #noteCrash(): void {
    if (this.#is.destroyed) return;
    this.#is.crashed = true;
    this.#is.loading = false;
    if (!this.#crash) this.#failLoad("ERR_FAILED");
    this.#crash = null;
    const details = { reason: "crashed", exitCode: 1 };
    this.emit("render-process-gone", {}, details);
    app.emit("render-process-gone", {}, this, details);
  }

  #failLoad(code: string): number {
    const errno = code === "ERR_ABORTED" ? -3 : -2;
    this.#load?.reject(Object.assign(new Error(`${code} (${errno}) loading a page`), { code, errno }));
    this.#load = null;
    return errno;
  }
}
