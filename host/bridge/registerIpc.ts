import { app, BrowserWindow, ipcMain, type IpcMainInvokeEvent, type WebContents } from "electron";
import type { DesktopBridge, DesktopState, Outcome } from "../../shared/desktop/bridge.ts";
import { dispatchCallActionFromPage } from "../calls/callActions.ts";
import { setMiniWindowLayout, setMiniWindowVisible } from "../calls/miniWindow.ts";
import { ensureMediaAccess } from "../capture/mediaAccess.ts";
import { chooseScreenSource, listScreenSources } from "../capture/screenCapture.ts";
import { clearScreenShareRecovery, prepareScreenShareRecovery, setPendingSource } from "../capture/shareRecovery.ts";
import { copyImage, copyText, hasCopiedFiles, pastePlainText, readCopiedFiles } from "../clipboard/systemClipboard.ts";
import { receiveControlPacket, stopControlFromPage, updateControlContext } from "../control/controlChannels.ts";
import { describeCrashReporting } from "../crashReports/crashReporting.ts";
import { createOfficeSaves } from "../files/officeSaves.ts";
import { officeSaveSurroundings } from "../files/saveDialog.ts";
import type { HostState } from "../hostState.ts";
import { closeNotification, showNotification } from "../notifications/notifications.ts";
import { openExternalUrl } from "../pages/navigationPolicy.ts";
import { handleRoomRequest } from "../rooms/roomMode.ts";
import { searchWebFromDesktopDevice } from "../search/webSearch.ts";
import { listServers, probeServer, selectServer } from "../servers/serverSelection.ts";
import { handleSessionRequest, setAuthToken } from "../session/signedInUser.ts";
import { isLifecycleTelemetryEnabled } from "../telemetry/lifecycleTelemetry.ts";
import { updateTrayState } from "../tray/updateTrayState.ts";
import { quitAndInstallUpdate } from "../updates/installUpdate.ts";
import { checkForUpdates } from "../updates/updater.ts";
import { requestFullscreen } from "../windows/fullscreen.ts";
import { showMainWindow } from "../windows/showMainWindow.ts";
import { getVideoPlayerPayload, openVideoPlayer } from "../windows/videoPlayer.ts";
import { isShown, showsPage } from "../windows/windowState.ts";
import {
  CANCEL_OFFICE_SAVE_CHANNEL,
  CLIPBOARD_HAS_FILES_CHANNEL,
  INVOKE_CHANNELS,
  type InvokeMember,
  ROOM_CHANNEL,
  SESSION_CHANNEL,
} from "./channels.ts";

type Reply<Member extends InvokeMember> = Awaited<ReturnType<DesktopBridge[Member]>>;

/** A handler takes whatever a page sent, and gives what the bridge's type promises. */
type RequestHandlers = {
  [Member in InvokeMember]: (event: IpcMainInvokeEvent, value: unknown) => Reply<Member> | Promise<Reply<Member>>;
};

/** Every way in which a page reaches the host. A handler that is given the event checks who sent it. */
export function registerIpc(host: HostState): void {
  const officeSaves = createOfficeSaves(officeSaveSurroundings(host));
  const handlers: RequestHandlers = {
    getState: ({ sender }) => takeDesktopState(host, sender),
    setAuthToken: (event, token) => setAuthToken(host, event, token),
    getServers: (event) => listServers(host, event),
    probeServer: (event, address) => probeServer(host, event, address),
    selectServer: (event, server) => selectServer(host, event, server),

    showNotification: (_event, request) => showNotification(host, request),
    closeNotification: (_event, tag) => closeNotification(host, tag),
    updateTrayState: (_event, update) => updateTrayState(host, update),
    dispatchCallAction: ({ sender }, request) => done(() => dispatchCallActionFromPage(host, sender, request)),

    focusWindow: () => done(() => showMainWindow(host)),
    closeCurrentWindow: (event) => closeCurrentWindow(host, windowOf(event)),
    toggleWindowFullscreen: (event) => requestFullscreen(host, windowOf(event), "toggle"),
    setWindowFullscreen: (event, fullScreen) => requestFullscreen(host, windowOf(event), Boolean(fullScreen)),
    setMiniWindowVisible: ({ sender }, request) => done(() => setMiniWindowVisible(host, sender, request)),
    setMiniWindowLayout: (_event, request) => done(() => setMiniWindowLayout(host, request)),
    openVideoPlayer: (event, payload) => openVideoPlayer(host, payload, windowOf(event)),
    getVideoPlayerPayload: () => getVideoPlayerPayload(host),

    ensureMediaAccess: (_event, request) => ensureMediaAccess(host, request),
    listScreenSources: () => listScreenSources(host),
    selectScreenSource: () => chooseScreenSource(host),
    setScreenSource: (_event, id) => done(() => setPendingSource(host, id)),
    prepareScreenShareRecovery: () => prepareScreenShareRecovery(host),
    clearScreenShareRecoverySource: () => done(() => clearScreenShareRecovery(host)),

    copyText: (_event, text) => copyText(text),
    copyImage: (_event, image) => copyImage(image),
    pastePlainText: ({ sender }) => pastePlainText(sender),
    readClipboardFiles: () => readCopiedFiles(host.platform),
    saveOfficeOriginal: officeSaves.save,

    checkForUpdates: () => checkForUpdates(host, "manual"),
    quitAndInstallUpdate: () => quitAndInstallUpdate(host),
    openExternal: (_event, target) => ({ ok: openExternalUrl(host, target) }),
    setLaunchOnLogin: (_event, enabled) => done(() => app.setLoginItemSettings({ openAtLogin: Boolean(enabled) })),
    searchWeb: (_event, request) => searchWebFromDesktopDevice(host, request),

    remoteControlContext: (event, context) => updateControlContext(host, event, context),
    remoteControlPacket: (event, packet) => receiveControlPacket(host, event, packet),
    remoteControlStop: (event) => stopControlFromPage(host, event),
  };

  for (const [member, handler] of Object.entries(handlers)) {
    ipcMain.handle(INVOKE_CHANNELS[member as InvokeMember], handler);
  }
  ipcMain.handle(ROOM_CHANNEL, (event, action, input) => handleRoomRequest(host, event, action, input));
  ipcMain.on(CANCEL_OFFICE_SAVE_CHANNEL, officeSaves.cancel);

  // The page is frozen until `returnValue` is set, so neither of these handlers can fail.
  ipcMain.on(SESSION_CHANNEL, (event, operation, value) => {
    event.returnValue = handleSessionRequest(host, event, operation, value);
  });
  ipcMain.on(CLIPBOARD_HAS_FILES_CHANNEL, async (event) => {
    event.returnValue = await hasCopiedFiles(host.platform);
  });
}

function done(action: () => void): Outcome {
  action();
  return { ok: true };
}

function windowOf({ sender }: IpcMainInvokeEvent): BrowserWindow | null {
  return BrowserWindow.fromWebContents(sender);
}

function closeCurrentWindow(host: HostState, window: BrowserWindow | null): Outcome {
  return window && window !== host.mainWindow ? done(() => window.close()) : { ok: false };
}

function takeDesktopState(host: HostState, page: WebContents): DesktopState {
  return {
    platform: host.platform,
    isPackaged: host.isPackaged,
    version: host.version,
    updater: host.updaterState,
    // Only the main window opens links; any other reader would lose them.
    pendingDeepLinks: showsPage(host.mainWindow, page) ? host.pendingDeepLinks.splice(0) : [],
    callPresence: host.lastKnownCallPresence,
    unreadCount: host.lastKnownTrayState.unreadCount,
    miniMode: showsPage(host.miniWindow, page),
    miniWindowVisible: isShown(host.miniWindow),
    mainWindowVisible: isShown(host.mainWindow),
    crashReporting: describeCrashReporting(host),
    lifecycleTelemetryEnabled: isLifecycleTelemetryEnabled(host),
  };
}
