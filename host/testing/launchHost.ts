import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { onTestFinished, vi } from "vitest";
import type { DesktopBridge } from "../../shared/desktop/bridge.ts";
import type { CallPresence } from "../../shared/desktop/callPresence.ts";
import { createDesktopBridge, type PageChannels } from "../bridge/desktopBridge.ts";
import type { ShellServices } from "../services/services.ts";
import type { Environment } from "../startup/settings.ts";
import { startHost } from "../startup/startHost.ts";
import { app, ipcMain, resetShell, session } from "./fakeShell.ts";
import { FakeWindow } from "./fakeWindow.ts";
import { recordingLog, SERVER, temporaryFolder } from "./testHost.ts";

export const SESSION = { accessToken: "access", refreshToken: "refresh", user: { id: "anna" } };

export const CALL: CallPresence = {
  sessionType: "call",
  sessionId: "42",
  joined: true,
  incoming: false,
  microphoneMuted: false,
  cameraEnabled: false,
  screenSharing: false,
  screenShareLifecycleState: "idle",
};

interface LaunchOptions {
  platform?: NodeJS.Platform;
  isPackaged?: boolean;
  env?: Environment;
  argv?: string[];
  /** What lies in the user-data folder before the start. */
  files?: Record<string, string>;
  beforeStart?(): void;
}

/** Starts the whole host on the fake shell. From then on its timers move only when the test moves them. */
export async function launchHost(options: LaunchOptions = {}) {
  const { platform = "linux", isPackaged = false, env, argv = [], files = {}, beforeStart } = options;
  const folder = temporaryFolder();
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), content);
  }
  resetShell();
  app.isPackaged = isPackaged;
  app.getPath.mockReturnValue(folder);
  Object.assign(process, { resourcesPath: folder });
  vi.useFakeTimers();
  onTestFinished(() => {
    app.emit("before-quit");
    vi.useRealTimers();
  });

  const log = recordingLog();
  const updateClient = { check: vi.fn(async () => {}), quitAndInstall: vi.fn() };
  const crashClient = { captureMessage: vi.fn(), addBreadcrumb: vi.fn() };
  const services = {
    openLog: () => log,
    openUpdateClient: vi.fn<ShellServices["openUpdateClient"]>(() => updateClient),
    startCrashClient: vi.fn<ShellServices["startCrashClient"]>(() => crashClient),
  };
  beforeStart?.();
  await startHost({
    appDir: folder,
    env: { VELMO_DESKTOP_API_ORIGIN: SERVER.origin, ...env },
    argv,
    platform,
    services,
  });
  const { fetch } = session.fromPartition("persist:velmo-host-network");
  return { folder, log, services, updateClient, crashClient, fetch };
}

/** A host whose main window has loaded. */
export async function launchShown(options?: LaunchOptions) {
  const launched = await launchHost(options);
  const main = newestWindow().finishLoading();
  main.webContents.take();
  return { ...launched, main, bridge: bridgeOf(main) };
}

export async function launchSignedIn(options?: LaunchOptions) {
  const launched = await launchShown(options);
  launched.bridge.writeSession(SESSION);
  await launched.bridge.setAuthToken(SESSION.accessToken);
  return launched;
}

export function newestWindow(): FakeWindow {
  const window = FakeWindow.all.at(-1);
  if (!window) throw new Error("The host has opened no window");
  return window;
}

/** The real bridge object as a frame of this window holds it, with every paste gesture taken as made. */
export function bridgeOf(window: FakeWindow, senderFrame: object | null = window.webContents.mainFrame): DesktopBridge {
  const sender = window.webContents;
  const send = (channel: string, ...values: unknown[]) => {
    const event = { sender, senderFrame, returnValue: undefined };
    ipcMain.emit(channel, event, ...values);
    return event.returnValue;
  };
  const invoke = async (channel: string, ...values: unknown[]) =>
    ipcMain.handlers.get(channel)?.({ sender, senderFrame }, ...values);
  const made = { isRecent: () => true, use: () => true };
  return createDesktopBridge(
    { invoke, send, sendSync: send, on() {} } as unknown as PageChannels,
    window.options.webPreferences?.additionalArguments ?? [],
    { paste: made, plainPaste: made },
  );
}
