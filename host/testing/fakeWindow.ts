import type { BrowserWindowConstructorOptions, Rectangle, WindowOpenHandlerResponse } from "electron";
import { EventEmitter } from "node:events";
import { vi } from "vitest";
import type { DesktopEvent } from "../../shared/desktop/bridge.ts";

/** Emits an event that can be cancelled, and tells whether it was. */
export function isPrevented(emitter: EventEmitter, name: string, fields: object = {}): boolean {
  const preventDefault = vi.fn();
  emitter.emit(name, { ...fields, preventDefault });
  return preventDefault.mock.calls.length > 0;
}

export class FakePage extends EventEmitter {
  static lastId = 0;
  readonly id = ++FakePage.lastId;
  readonly mainFrame = { url: "" };
  /** What the host has sent, on whichever channel. */
  readonly received: DesktopEvent[] = [];
  loading = false;
  crashed = false;
  destroyed = false;
  openHandler?: (request: { url: string; frameName: string }) => WindowOpenHandlerResponse;

  getURL = () => this.mainFrame.url;
  isLoading = () => this.loading;
  isCrashed = () => this.crashed;
  isDestroyed = () => this.destroyed;
  send = (_channel: string, event: DesktopEvent) => this.received.push(event);
  setWindowOpenHandler = (handler: FakePage["openHandler"]) => (this.openHandler = handler);
  getZoomFactor = () => 1;
  setZoomFactor = vi.fn();
  setVisualZoomLevelLimits = vi.fn();
  pasteAndMatchStyle = vi.fn();
  forcefullyCrashRenderer = vi.fn();
  focus = vi.fn();

  /** The payloads of one kind of event since this was last asked. */
  take(channel?: DesktopEvent["channel"]): unknown[] {
    return this.received.splice(0).flatMap((event) => (event.channel === channel ? [event.payload] : []));
  }
}

/** A window as far as the host can tell. Like the real one, it throws when it is used after its end. */
export class FakeWindow extends EventEmitter {
  static all: FakeWindow[] = [];
  static getAllWindows = () => FakeWindow.all.filter((window) => !window.isDestroyed());
  static fromWebContents = (page: FakePage) => FakeWindow.all.find((window) => window.webContents === page) ?? null;

  readonly webContents = new FakePage();
  readonly options: BrowserWindowConstructorOptions;
  readonly loads: string[] = [];
  bounds: Rectangle;
  visible = false;
  minimized = false;
  maximized = false;
  fullScreen: boolean;
  simpleFullScreen = false;

  constructor(options: BrowserWindowConstructorOptions = {}) {
    super();
    const { x = 0, y = 0, width = 800, height = 600, fullscreen = false } = options;
    this.options = options;
    this.bounds = { x, y, width, height };
    this.fullScreen = fullscreen;
    FakeWindow.all.push(this);
  }

  async loadURL(url: string): Promise<void> {
    this.loads.push(url);
    this.webContents.mainFrame.url = url;
    Object.assign(this.#alive().webContents, { loading: true, crashed: false });
  }

  finishLoading(): this {
    this.webContents.loading = false;
    this.emit("ready-to-show");
    this.webContents.emit("did-finish-load");
    return this;
  }

  crash(): void {
    this.webContents.crashed = true;
    this.webContents.emit("render-process-gone", {}, { reason: "crashed", exitCode: 11 });
  }

  close(): void {
    if (!isPrevented(this.#alive(), "close")) this.destroy();
  }

  destroy(): void {
    this.#alive().webContents.destroyed = true;
    this.emit("closed");
  }

  isDestroyed = () => this.webContents.destroyed;
  isVisible = () => this.#alive().visible;
  show = () => this.#change("visible", true, "show");
  showInactive = this.show;
  hide = () => this.#change("visible", false, "hide");
  isMinimized = () => this.#alive().minimized;
  minimize = () => this.#change("minimized", true, "minimize");
  restore = () => this.#change("minimized", false, "restore");
  isMaximized = () => this.#alive().maximized;
  maximize = () => this.#change("maximized", true, "maximize");
  isFullScreen = () => this.#alive().fullScreen;
  setFullScreen = (on: boolean) => this.#change("fullScreen", on, on ? "enter-full-screen" : "leave-full-screen");
  isSimpleFullScreen = () => this.simpleFullScreen;
  setSimpleFullScreen = (on: boolean) => (this.simpleFullScreen = on);
  getBounds = () => this.#alive().bounds;
  getContentBounds = this.getBounds;
  getNormalBounds = this.getBounds;
  setBounds = (bounds: Rectangle) => (this.#alive().bounds = bounds);
  setSize = (width: number, height: number) => this.setBounds({ ...this.bounds, width, height });

  focus = vi.fn();
  moveTop = vi.fn();
  setTitle = vi.fn();
  setFocusable = vi.fn();
  setAlwaysOnTop = vi.fn();
  setVisibleOnAllWorkspaces = vi.fn();
  setMinimumSize = vi.fn();
  setMaximumSize = vi.fn();
  setAutoHideMenuBar = vi.fn();
  setMenuBarVisibility = vi.fn();

  #change(state: "visible" | "minimized" | "maximized" | "fullScreen", value: boolean, event: string): void {
    if (this.#alive()[state] === value) return;
    this[state] = value;
    this.emit(event);
  }

  #alive(): this {
    if (this.isDestroyed()) throw new Error("Object has been destroyed");
    return this;
  }
}
