// The host's end of the control channel: a test reads what the stand-in only records, and plays the user.
import { once } from "node:events";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { UpdateReport } from "../../../host/services/services.ts";
import { messageOf } from "../../../shared/untrusted.ts";
import { chromium } from "../chromium/chromium.ts";
import { clipboard, ClipboardItem } from "../desktop/clipboard.ts";
import { saveAnswers } from "../desktop/dialog.ts";
import { shortcuts } from "../desktop/globalShortcut.ts";
import { Menu } from "../desktop/Menu.ts";
import { Notification } from "../desktop/Notification.ts";
import { records } from "../desktop/records.ts";
import { powerMonitor } from "../desktop/system.ts";
import { Tray } from "../desktop/Tray.ts";
import { updates } from "../shellServices.ts";
import { ipcMain } from "../page/ipcMain.ts";
import { BrowserWindow } from "../windows/BrowserWindow.ts";
import { wallClock } from "./wallClock.ts";

export type Controls = typeof controls;

export interface ControlRequest {
  id: number;
  name: keyof Controls;
  values: unknown[];
}

/**
 * A control that returns nothing leaves `value` undefined, so it is `failure` that tells an error
 * from a success.
 */
export interface ControlReply {
  id: number;
  value?: unknown;
  failure?: string;
}

/**
 * Functions rather than menus, so that a request gets the menu in place at that moment. Without
 * one, the labels are an empty list and a choice does nothing.
 */
const MENUS = {
  tray: () => Tray.current?.menu,
  application: () => Menu.applicationMenu,
  context: () => Menu.lastPopup,
};

const requestTimes: number[] = [];

/**
 * The members are called by name from another process, so values and results must survive being
 * sent as messages. That is why windows are described by plain fields and addressed by id.
 */
const controls = {
  /** The oldest first. */
  windows: () =>
    BrowserWindow.getAllWindows().map((window) => ({
      id: window.id,
      targetId: window.webContents.targetId,
      url: window.webContents.getURL(),
      loading: window.webContents.isLoading(),
      crashed: window.webContents.isCrashed(),
      visible: window.isVisible(),
      focused: window.isFocused(),
      fullScreen: window.isFullScreen(),
      onTop: window.isAlwaysOnTop(),
      bounds: window.getBounds(),
    })),
  /** As the close button of the real shell's window would. */
  closeWindow: (id: number) => windowWith(id).close(),
  minimizeWindow: (id: number) => windowWith(id).minimize(),
  async crashPage(id: number) {
    const page = windowWith(id).webContents;
    page.forcefullyCrashRenderer();
    // The crash command is sent from a promise callback, so this listener is in place before the
    // event can come. The reply then tells the test that the host has noticed the crash.
    await once(page, "render-process-gone");
  },

  records: () => ({ ...records, trayToolTip: Tray.current?.toolTip }),
  clickTray: () => void Tray.current?.emit("click"),
  menuLabels: (menu: keyof typeof MENUS) => MENUS[menu]()?.labels() ?? [],
  chooseInMenu: (menu: keyof typeof MENUS, label: string) => MENUS[menu]()?.choose(label),

  notifications: () => Array.from(Notification.shown, ({ options: { title, body } }) => ({ title, body })),
  // A negative index counts from the end, so -1 clicks the last one. An index outside the list
  // does nothing.
  clickNotification: (index: number) => [...Notification.shown].at(index)?.click(),

  async readClipboard(type: string) {
    const item = (await clipboard.read()).find(({ types }) => types.includes(type));
    // If no item carries the type, the result is undefined and getType is not asked.
    return item && (await item.getType(type)).bytes();
  },
  writeClipboard: (type: string, content: string) => clipboard.write([new ClipboardItem({ [type]: content })]),
  answerSaveDialog: (filePath: string) => void saveAnswers.push(filePath),
  pressShortcut: (accelerator: string) => shortcuts.get(accelerator)?.(),
  firePowerEvent: (name: "suspend" | "resume" | "lock-screen") => void powerMonitor.emit(name),
  reportUpdate: (report: UpdateReport) => updates.onReport(report),

  /** For Playwright's `connectOverCDP`, once a window is there. */
  debuggingAddress() {
    // Chromium writes the port on the first line of this file and the path of its browser endpoint
    // on the second. Until the file exists the read throws, and the request fails.
    const [port, path] = readFileSync(join(chromium.profileFolder(), "DevToolsActivePort"), "utf8").split("\n");
    return `ws://127.0.0.1:${port}${path}`;
  },
  /** From now on, when each request on this channel comes. */
  noteRequests(noted: string) {
    // Bound first, because the wrapper calls it without its object. The wrapper is never taken
    // off, and a further call wraps it again, so the times of two noted channels end up in the
    // same list.
    const invoke = ipcMain.invoke.bind(ipcMain);
    ipcMain.invoke = (event, channel, values) => {
      // Taken before the handler runs, so the handler's own duration does not count. Reading the
      // clock waits for the next tick of Date.now(), which holds the noted request up for about a
      // millisecond at most.
      if (channel === noted) requestTimes.push(wallClock());
      return invoke(event, channel, values);
    };
  },
  requestTimes: () => requestTimes,
  /** The most that the host process has held so far, in bytes. */
  peakMemory: () => process.resourceUsage().maxRSS * 1024,
};

/**
 * Requests are not queued: while one control waits, the next may start, so replies can leave in
 * another order and are matched by id.
 */
export function serveControlChannel(): void {
  process.on("message", async ({ id, name, values }: ControlRequest) => {
    const reply: ControlReply = { id };
    try {
      // An unknown name throws inside the `try` as well, so it is answered with a failure like an
      // error of the control itself.
      reply.value = await (controls[name] as (...values: unknown[]) => unknown)(...values);
    } catch (error) {
      reply.failure = messageOf(error);
    }
    // The other end may have disconnected while the control ran, and sending on a closed channel
    // is an error.
    if (process.connected) process.send?.(reply);
  });
}

function windowWith(id: number): BrowserWindow {
  const window = BrowserWindow.getAllWindows().find((candidate) => candidate.id === id);
  if (!window) throw new Error(`There is no window ${id}`);
  return window;
}
