/*
 * Holds the names on which the host and its pages have to agree: IPC channels and the prefixes of
 * process arguments. createDesktopBridge turns each entry of the invoke table into a function that
 * passes its arguments to that channel, and uses the remaining channels in members written by
 * hand. An argument's value is whatever follows its prefix, so the equals sign belongs to the
 * name: "--velmo-room-mode=1" yields "1".
 */
import type { DesktopBridge } from "../../shared/desktop/bridge.ts";

/** The members of the bridge object that ask the host and wait for its reply, each with its channel. */
export const INVOKE_CHANNELS = {
  remoteControlContext: "velmo-desktop:control-context",
  remoteControlPacket: "velmo-desktop:control-packet",
  remoteControlStop: "velmo-desktop:control-stop",
  getServers: "velmo-desktop:servers",
  probeServer: "velmo-desktop:probe-server",
  selectServer: "velmo-desktop:select-server",
  saveOfficeOriginal: "velmo-desktop:save-office-original",
  getState: "velmo-desktop:get-state",
  showNotification: "velmo-desktop:show-notification",
  closeNotification: "velmo-desktop:close-notification",
  updateTrayState: "velmo-desktop:update-tray-state",
  listScreenSources: "velmo-desktop:pick-screen-source",
  selectScreenSource: "velmo-desktop:select-screen-source",
  setScreenSource: "velmo-desktop:set-screen-source",
  prepareScreenShareRecovery: "velmo-desktop:prepare-screen-share-recovery",
  clearScreenShareRecoverySource: "velmo-desktop:clear-screen-share-recovery-source",
  focusWindow: "velmo-desktop:focus-window",
  checkForUpdates: "velmo-desktop:check-for-updates",
  ensureMediaAccess: "velmo-desktop:ensure-media-access",
  quitAndInstallUpdate: "velmo-desktop:quit-and-install-update",
  openExternal: "velmo-desktop:open-external",
  setLaunchOnLogin: "velmo-desktop:set-launch-on-login",
  dispatchCallAction: "velmo-desktop:dispatch-call-action",
  setMiniWindowVisible: "velmo-desktop:set-mini-window-visible",
  setMiniWindowLayout: "velmo-desktop:set-mini-window-layout",
  toggleWindowFullscreen: "velmo-desktop:toggle-window-fullscreen",
  setWindowFullscreen: "velmo-desktop:set-window-fullscreen",
  openVideoPlayer: "velmo-desktop:open-video-player",
  getVideoPlayerPayload: "velmo-desktop:get-video-player-payload",
  searchWeb: "velmo-desktop:search-web",
  copyText: "velmo-desktop:copy-text",
  copyImage: "velmo-desktop:copy-image",
  pastePlainText: "velmo-desktop:paste-plain-text",
  readClipboardFiles: "velmo-desktop:read-clipboard-files",
  setAuthToken: "velmo-desktop:set-auth-token",
  closeCurrentWindow: "velmo-desktop:close-current-window",
} as const satisfies { [Member in keyof DesktopBridge]?: string };

/**
 * Derived from the table, so a new entry there also gets its function and its type in the bridge.
 * The satisfies clause rejects a key that DesktopBridge lacks. Two members, pastePlainText and
 * readClipboardFiles, are replaced in the bridge by versions that first require a user's gesture.
 */
export type InvokeMember = keyof typeof INVOKE_CHANNELS;

/**
 * Carries every room action; the first argument says which one.
 */
export const ROOM_CHANNEL = "velmo-desktop:room";
/**
 * Sent without waiting, so the page gets no reply to a cancellation.
 */
export const CANCEL_OFFICE_SAVE_CHANNEL = "velmo-desktop:cancel-office-save";
/**
 * The only channel here from the host to the page. The name of the event travels inside the
 * message, next to its payload.
 */
export const EVENT_CHANNEL = "velmo-desktop:event";

// These two block the page until the host answers.
export const SESSION_CHANNEL = "velmo-desktop:session";
/**
 * Asked only while a paste is recent, and any reply but true counts as no files.
 */
export const CLIPBOARD_HAS_FILES_CHANNEL = "velmo-desktop:clipboard-has-files";

/** The process arguments through which a window learns its addresses. */
export const WINDOW_ARGUMENTS = {
  roomMode: "--velmo-room-mode=",
  realtimeBase: "--velmo-realtime-base=",
  apiBase: "--velmo-api-base=",
  publicAppUrl: "--velmo-public-app-url=",
} as const;
