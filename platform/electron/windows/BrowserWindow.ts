/*
 * Keeps the state of a window whose Chromium target may still be opening. Getters answer from that
 * state at once, while a frame object carries changes to Chromium. What the user does comes back
 * through the page's window-changed event and takes the same path as the host's own calls, so
 * events arise from comparing the old state with the new. The focus is shared by all windows of
 * the module, and at most one holds it. After destruction, calls that need the live state throw.
 */
import type { BrowserWindowConstructorOptions, Rectangle, Size } from "electron";
import { EventEmitter } from "node:events";
import { clamp } from "../../../shared/untrusted.ts";
import { app } from "../app/app.ts";
import { mayProceed } from "../cancellable.ts";
import { chromium, type Target } from "../chromium/chromium.ts";
import { underTest } from "../mode.ts";
import { blankPage } from "./blankPage.ts";
import { openWindows } from "./openWindows.ts";
import { screen } from "./screen.ts";
import { WebContents } from "./WebContents.ts";
import { type FrameState, WindowFrame } from "./WindowFrame.ts";

/** Some window managers draw it outside the bounds. */
const TITLE_BAR_HEIGHT = 32;

let lastId = 0;
let focusedWindow: BrowserWindow | null = null;

/** Chromium cannot hide a window: one that is hidden is minimised, and one that was never shown is there already. */
export class BrowserWindow extends EventEmitter {
  readonly id = ++lastId;
  readonly webContents: WebContents;
  readonly #target: Promise<Target>;
  readonly #frame: WindowFrame;
  #bounds: Rectangle;
  #minimum: Size;
  #maximum: Size;
  #is = { visible: false, minimized: false, maximized: false, fullScreen: false, onTop: false, destroyed: false };

  static getAllWindows(): BrowserWindow[] {
    return [...openWindows];
  }

  static fromWebContents(page: WebContents): BrowserWindow | null {
    return [...openWindows].find((window) => window.webContents === page) ?? null;
  }

  /** `popup` is a window that Chromium has opened for a page. */
  constructor(options: BrowserWindowConstructorOptions = {}, popup?: Target) {
    super();
    const { x = 0, y = 0, width = 800, height = 600 } = options;
    this.#bounds = { x, y, width, height };
    this.#minimum = { width: options.minWidth ?? 0, height: options.minHeight ?? 0 };
    this.#maximum = { width: options.maxWidth ?? Infinity, height: options.maxHeight ?? Infinity };
    this.#is.visible = options.show !== false;
    this.#target = popup ? Promise.resolve(popup) : chromium.openWindow(blankPage(options));
    this.#frame = new WindowFrame(this.#target);
    this.webContents = new WebContents(this.#target, options.webPreferences ?? {});

    // A popup stays where Chromium has put it. For other windows a missing `x` alone decides on
    // centring, which then replaces a given `y` too.
    if (!popup) this.#frame.setBounds(() => (options.x === undefined ? this.#centre() : this.#bounds));
    if (options.fullscreen) this.setFullScreen(true);
    this.#followPage();
    // Added before the event, so that its listeners already find the window in getAllWindows.
    openWindows.add(this);
    app.emit("browser-window-created", {}, this);
  }

  loadURL(url: string): Promise<void> {
    return this.webContents.loadURL(url);
  }

  close(): void {
    // Listeners of the close event may refuse, and then nothing changes. `destroy` does not ask.
    if (!this.#is.destroyed && mayProceed(this, "close")) this.destroy();
  }

  destroy(): void {
    if (this.#is.destroyed) return;
    // Set before anything is emitted, so a listener that closes or destroys the window again
    // returns at once.
    this.#is.destroyed = true;
    openWindows.delete(this);
    if (focusedWindow === this) focusedWindow = null;
    this.webContents.destroy();
    void this.#target.then((target) => chromium.closeWindow(target));
    // By now the window has left the open ones. They are counted after the listeners have run, so
    // one that opens a new window here keeps the application from noting that all are closed.
    this.emit("closed");
    if (openWindows.size === 0) app.noteAllWindowsClosed();
  }

  show(): void {
    this.showInactive();
    this.focus();
  }

  showInactive(): void {
    this.#become({ visible: true, minimized: false });
  }

  hide(): void {
    this.#become({ visible: false });
  }

  minimize(): void {
    this.#become({ minimized: true });
  }

  restore(): void {
    this.#become({ minimized: false });
  }

  maximize(): void {
    this.#become({ maximized: true });
  }

  setFullScreen(fullScreen: boolean): void {
    this.#become({ fullScreen });
  }

  setSimpleFullScreen(fullScreen: boolean): void {
    this.setFullScreen(fullScreen);
  }

  /** Only remembered. */
  setAlwaysOnTop(onTop: boolean): void {
    this.#living().onTop = onTop;
  }

  focus(): void {
    if (!this.isVisible()) return;
    this.#frame.bringToFront();
    this.#noteFocus(true);
  }

  /**
   * Reads the state directly, since #living would throw for the very case it asks about. isFocused
   * also answers after destruction, with false, because `destroy` gives up the focus.
   */
  isDestroyed = () => this.#is.destroyed;
  isVisible = () => this.#living().visible;
  isMinimized = () => this.#living().minimized;
  isMaximized = () => this.#living().maximized;
  isFullScreen = () => this.#living().fullScreen;
  isSimpleFullScreen = () => false;
  isAlwaysOnTop = () => this.#living().onTop;
  isFocused = () => focusedWindow === this;
  getNormalBounds = () => this.#bounds;

  getBounds(): Rectangle {
    // The stored bounds are left alone in full screen, so getNormalBounds still tells where the
    // window goes back to.
    return this.isFullScreen() ? screen.getDisplayMatching(this.#bounds).bounds : this.#bounds;
  }

  getContentBounds(): Rectangle {
    return this.getBounds();
  }

  setBounds(wish: Partial<Rectangle>): void {
    // Called only for its error on a destroyed window.
    this.#living();
    // What the wish leaves out comes from the current bounds. With a minimum width of 400, a wish
    // for a width of 300 gives 400 and keeps the position.
    const { x, y, width, height } = { ...this.#bounds, ...wish };
    this.#bounds = {
      x,
      y,
      width: clamp(width, this.#minimum.width, this.#maximum.width),
      height: clamp(height, this.#minimum.height, this.#maximum.height),
    };
    this.#frame.setBounds(() => this.#bounds);
    this.emit("resize");
  }

  setSize(width: number, height: number): void {
    this.setBounds({ width, height });
  }

  setMinimumSize(width: number, height: number): void {
    // The current size is not touched. The new limit counts from the next setBounds.
    this.#minimum = { width, height };
  }

  setMaximumSize(width: number, height: number): void {
    this.#maximum = { width, height };
  }

  // Chromium gives no say in these. The title is always the page's.
  moveTop(): void {}
  setTitle(): void {}
  setFocusable(): void {}
  setVisibleOnAllWorkspaces(): void {}
  setAutoHideMenuBar(): void {}
  setMenuBarVisibility(): void {}

  /** As in the real shell, so that a missing check shows here too. */
  #living() {
    if (this.#is.destroyed) throw new Error("Object has been destroyed");
    return this.#is;
  }

  #become(change: Partial<Record<"visible" | "minimized" | "maximized" | "fullScreen", boolean>>): void {
    const was = this.#living();
    // A new object takes the place of the old one, so `was` keeps the earlier values for the
    // comparisons below.
    const is = (this.#is = { ...was, ...change });
    const outOfSight = !is.visible || is.minimized;
    // Full screen outranks maximised, but both flags are kept, so a maximised window that leaves
    // full screen is maximised again.
    const stateInSight = is.fullScreen ? "fullscreen" : is.maximized ? "maximized" : "normal";
    // A window that waits for its first showing is left where it is.
    if (was.visible || !outOfSight) this.#frame.setState(outOfSight ? "minimized" : stateInSight);
    if (outOfSight) this.#noteFocus(false);
    if (is.visible !== was.visible) this.emit(is.visible ? "show" : "hide");
    if (is.minimized !== was.minimized) this.emit(is.minimized ? "minimize" : "restore");
    if (is.fullScreen !== was.fullScreen) this.emit(is.fullScreen ? "enter-full-screen" : "leave-full-screen");
  }

  #noteFocus(focused: boolean): void {
    // Besides repeated events, this stops a late loss of focus: if another window has it already,
    // a `false` from this one must not clear it.
    if (focused === this.isFocused()) return;
    const before = focusedWindow;
    // Changed before either event, so a blur listener already sees which window has the focus now.
    focusedWindow = focused ? this : null;
    before?.emit("blur");
    focusedWindow?.emit("focus");
  }

  #centre(): Rectangle {
    const area = screen.getPrimaryDisplay().workArea;
    const width = Math.min(this.#bounds.width, area.width);
    // Two title bars are taken off so that, once centred, at least one fits above the window. In a
    // work area 1040 high the height is at most 976, which leaves 32 above and below.
    const height = Math.min(this.#bounds.height, area.height - 2 * TITLE_BAR_HEIGHT);
    const middle = (start: number, spare: number) => start + Math.floor(spare / 2);
    // Stored as well as returned, so getBounds agrees with the place on the screen. An 800 by 600
    // window in an area of 1920 by 1040 at the origin gets x 560 and y 220.
    this.#bounds = { x: middle(area.x, area.width - width), y: middle(area.y, area.height - height), width, height };
    return this.#bounds;
  }

  #followPage(): void {
    // Only the first document counts: later loads do not announce the window again.
    this.webContents.once("dom-ready", () => this.emit("ready-to-show"));
    void this.#target.then(({ page }) => page.on("close", () => this.#closedFromOutside()));
    // Without a screen there is no user, and every page believes that it has the focus.
    if (underTest) return;
    this.webContents.on("window-changed", (focused: boolean) => {
      this.#noteFocus(focused);
      this.#frame.look((state, bounds) => this.#followUser(state, bounds));
    });
  }

  #followUser(state: FrameState, bounds: Rectangle): void {
    // The answer to `look` may come after the window is gone, and #become would then throw.
    if (this.#is.destroyed) return;
    // Bounds of a maximised or full-screen window are not taken over, or the size to restore would
    // be lost.
    if (state === "normal") this.#bounds = bounds;
    // A hidden window is minimised in Chromium too, so this state counts as minimised only for a
    // visible one.
    if (state === "minimized") return this.#become({ minimized: this.#is.visible });
    this.#become({
      visible: true,
      minimized: false,
      maximized: state === "maximized",
      fullScreen: state === "fullscreen",
    });
  }

  /**
   * Nobody can refuse this close. The host would have kept its first window and gone on in the tray,
   * but there is no tray to come back from, so the application ends.
   */
  #closedFromOutside(): void {
    if (this.#is.destroyed) return;
    if (this === BrowserWindow.getAllWindows()[0]) return app.quit();
    // Gives listeners their close event. If they refuse, the next line destroys the window anyway;
    // if not, it finds the work done and returns.
    this.close();
    this.destroy();
  }
}
