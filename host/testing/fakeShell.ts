// The desktop shell in memory, for rules that depend on the platform, on timers or on answers of the system.
// The test runner's configuration puts it in the place of "electron".
import type { MenuItemConstructorOptions, NotificationConstructorOptions, Rectangle } from "electron";
import { EventEmitter } from "node:events";
import { type Mock, vi } from "vitest";
import { FakeWindow } from "./fakeWindow.ts";

export const app = Object.assign(new EventEmitter(), {
  isPackaged: false,
  userAgentFallback: "",
  getPath: vi.fn<(name: string) => string>(),
  getVersion: () => "1.2.3",
  whenReady: async () => {},
  requestSingleInstanceLock: vi.fn(() => true),
  commandLine: { appendSwitch: vi.fn() },
  dock: { setBadge: vi.fn() },
  isHidden: vi.fn(() => false),
  ...recorders("setName", "setPath", "setAppUserModelId", "setAsDefaultProtocolClient", "setBadgeCount"),
  ...recorders("quit", "exit", "relaunch", "show", "focus"),
});

export class BrowserWindow extends FakeWindow {
  constructor(options?: FakeWindow["options"]) {
    super(options);
    app.emit("browser-window-created", {}, this);
  }
}

export const ipcMain = Object.assign(new EventEmitter(), {
  handlers: new Map<string, (...values: unknown[]) => unknown>(),
  handle: (channel: string, handler: (...values: unknown[]) => unknown) => void ipcMain.handlers.set(channel, handler),
});

const createSession = () =>
  Object.assign(new EventEmitter(), {
    fetch: vi.fn<(url: string, init?: RequestInit) => Promise<Response>>(),
    clearCache: vi.fn(async () => {}),
    clearStorageData: vi.fn(async () => {}),
    protocol: recorders("handle"),
    webRequest: recorders("onBeforeRequest", "onBeforeSendHeaders", "onHeadersReceived"),
    ...recorders("setPermissionCheckHandler", "setPermissionRequestHandler", "setDisplayMediaRequestHandler"),
  });
const partitions = new Map<string, ReturnType<typeof createSession>>();
export const session = {
  defaultSession: createSession(),
  fromPartition(name: string) {
    const partition = partitions.get(name) ?? createSession();
    partitions.set(name, partition);
    return partition;
  },
};

const displays = [0, 1920].map((x, index) => {
  const bounds = { x, y: 0, width: 1920, height: 1080 };
  return { id: index + 1, label: "", bounds, size: bounds, workArea: bounds };
});
export const screen = Object.assign(new EventEmitter(), {
  getAllDisplays: () => displays,
  getPrimaryDisplay: () => displays[0],
  getDisplayMatching: ({ x }: Rectangle) => displays.findLast(({ bounds }) => bounds.x <= x),
  dipToScreenRect: (_window: null, bounds: Rectangle) => bounds,
});

export class Tray extends EventEmitter {
  static last: Tray;
  tooltip = "";
  menu: MenuItemConstructorOptions[] = [];
  constructor() {
    super();
    Tray.last = this;
  }
  setToolTip = (tooltip: string) => (this.tooltip = tooltip);
  setContextMenu = ({ items }: { items: MenuItemConstructorOptions[] }) => (this.menu = items);
  setTitle = vi.fn();
}

export class Notification extends EventEmitter {
  static shown: Notification[] = [];
  static isSupported = vi.fn(() => true);
  readonly options: NotificationConstructorOptions;
  constructor(options: NotificationConstructorOptions) {
    super();
    this.options = options;
  }
  show = () => Notification.shown.push(this);
  close() {
    Notification.shown = Notification.shown.filter((other) => other !== this);
    this.emit("close", {});
  }
}

export const Menu = {
  buildFromTemplate: vi.fn((items: MenuItemConstructorOptions[]) => ({ items, popup: vi.fn() })),
  setApplicationMenu: vi.fn(),
};

export const safeStorage = {
  isEncryptionAvailable: vi.fn(() => true),
  getSelectedStorageBackend: vi.fn(() => "gnome_libsecret"),
  encryptString: (text: string) => Buffer.from(text).reverse(),
  decryptString: (bytes: Buffer) => Buffer.from(bytes).reverse().toString(),
};

const emptyImage = () => ({ isEmpty: () => true });
export const nativeImage = { createEmpty: emptyImage, createFromBuffer: emptyImage, createFromPath: emptyImage };
export const clipboard = { read: vi.fn(async (): Promise<unknown[]> => []), ...recorders("write", "writeText") };
export const desktopCapturer = { getSources: vi.fn(async (): Promise<unknown[]> => []) };
export const dialog = {
  ...recorders("showErrorBox", "showSaveDialog"),
  showMessageBox: vi.fn(async (..._windowAndOptions: unknown[]) => ({ response: 0 })),
};
export const globalShortcut = {
  register: vi.fn((_accelerator: string, _handler: () => void) => true),
  unregister: vi.fn(),
};
export const powerMonitor = new EventEmitter();
export const protocol = recorders("registerSchemesAsPrivileged");
export const shell = { openExternal: vi.fn(async (_url: string) => {}), showItemInFolder: vi.fn() };
export const systemPreferences = recorders("getMediaAccessStatus", "askForMediaAccess");

export function resetShell(): void {
  vi.resetAllMocks();
  for (const emitter of [app, ipcMain, powerMonitor, screen, session.defaultSession]) emitter.removeAllListeners();
  app.userAgentFallback = "Mozilla/5.0 Велмо/1.2.3 Chrome/156.0";
  ipcMain.handlers.clear();
  FakeWindow.all = [];
  Notification.shown = [];
}

function recorders<Name extends string>(...names: Name[]) {
  return Object.fromEntries(names.map((name) => [name, vi.fn()])) as Record<Name, Mock>;
}
