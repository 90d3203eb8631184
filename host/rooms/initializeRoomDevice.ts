import { app, powerMonitor, safeStorage } from "electron";
import { join } from "node:path";
import { deliverRendererEvent } from "../bridge/events.ts";
import type { HostState } from "../hostState.ts";
import { getRendererUrl } from "../pages/pageAddresses.ts";
import { ensureDesktopServerIdentity } from "../servers/serverIdentity.ts";
import { ROOM_STORE_FILE } from "../startup/profile.ts";
import { loadPage } from "../windows/clientWindow.ts";
import { isAlive } from "../windows/windowState.ts";
import type { RtspSource } from "./roomConfig.ts";
import { RoomDeviceHost } from "./RoomDeviceHost.ts";
import { RoomMediaHost } from "./RoomMediaHost.ts";
import { roomRuntime } from "./roomRuntime.ts";
import { createRoomStore, type RoomStore } from "./roomStore.ts";

const RELOAD_DELAY_MS = 2000;

export async function initializeRoomDevice(host: HostState): Promise<void> {
  const { profile } = host;
  if (!profile.roomModeActive) return;
  const store = createRoomStore({
    file: join(profile.userDataDir, ROOM_STORE_FILE),
    origin: profile.apiOrigin,
    instanceId: profile.selectedServer?.instanceId ?? "",
    storage: safeStorage,
  });
  const device = new RoomDeviceHost({
    store,
    origin: profile.apiOrigin,
    async fetch(url, init) {
      await ensureDesktopServerIdentity(host);
      return host.fetch(url, init);
    },
    media: await createMediaHost(host, store),
    platform: host.platform,
    emit: (snapshot) => deliverRendererEvent(host, "room-mode", snapshot, "main"),
    stopCapture: () => restartPage(host),
  });
  host.roomDeviceHost = device;

  // Nobody in the room sees that a computer which sleeps or is locked still listens.
  powerMonitor.on("suspend", () => device.safetyStop());
  powerMonitor.on("lock-screen", () => device.safetyStop());
  app.on("before-quit", () => device.close());
}

/** Once there is a window for it. */
export function startRoomDevice(host: HostState): void {
  const { roomDeviceHost, mainWindow } = host;
  if (!roomDeviceHost || !mainWindow) return;
  const { webContents: page } = mainWindow;
  page.on("did-start-navigation", ({ isMainFrame, isSameDocument }) => {
    // The page that was given consent is going.
    if (isMainFrame && !isSameDocument) roomDeviceHost.safetyStop();
  });
  // Nobody sits there who would start it again.
  page.on("render-process-gone", () => {
    setTimeout(() => {
      if (isAlive(mainWindow) && page.isCrashed()) loadPage(host, mainWindow, getRendererUrl(host));
    }, RELOAD_DELAY_MS).unref();
  });
  void roomDeviceHost.start();
}

async function createMediaHost(host: HostState, store: RoomStore): Promise<RoomMediaHost | null> {
  const { platform, arch } = process;
  const folder = host.isPackaged
    ? join(process.resourcesPath, "room-media")
    : join(host.appDir, "room-media", `${platform}-${arch}`);
  const runtime = await roomRuntime(folder, platform, arch);
  if (!runtime) return null;
  return new RoomMediaHost({
    ...runtime,
    readSource: (id) => networkCamera(store, id),
    onStatus: (status) => deliverRendererEvent(host, "room-media", status, "main"),
  });
}

function networkCamera(store: RoomStore, id: string): RtspSource {
  const source = store.read().config.sources.find((each) => each.id === id);
  if (source?.kind !== "rtsp") throw new Error("camera_configuration");
  return source;
}

/** Ending its process is what stops a camera for certain, even when the page's script hangs. */
function restartPage(host: HostState): void {
  const window = host.mainWindow;
  if (!isAlive(window) || host.isQuitting) return;
  window.webContents.forcefullyCrashRenderer();
  loadPage(host, window, getRendererUrl(host));
}
