import type { BrowserWindow, Notification, Rectangle, Tray } from "electron";
import type { Server } from "node:http";
import type { TrayState, UpdaterState, VideoPlayerPayload } from "../shared/desktop/bridge.ts";
import type { CallPresence } from "../shared/desktop/callPresence.ts";
import { normalizeVideoPlayerPayload } from "../shared/desktop/videoPlayerPayload.ts";
import { type BridgeActivity, createBridgeActivity } from "./apiBridge/bridgeActivity.ts";
import type { MiniWindowLifecycle } from "./calls/miniWindowLifecycle.ts";
import type { RemoteControlCapture } from "./control/nativeDisplay.ts";
import type { RemoteControlHost } from "./control/RemoteControlHost.ts";
import type { RoomDeviceHost } from "./rooms/RoomDeviceHost.ts";
import type { CrashClient, HostLog, UpdateClient } from "./services/services.ts";
import type { SessionStore } from "./session/sessionStore.ts";
import type { Profile } from "./startup/profile.ts";
import type { HostSettings } from "./startup/settings.ts";
import type { DesktopLifecycleReporter } from "./telemetry/lifecycleReporter.ts";
import { INITIAL_UPDATER_STATE } from "./updates/updaterState.ts";

/** The system's network stack, with its proxies and certificates. */
export type HostFetch = (url: string, init?: RequestInit) => Promise<Response>;

/** What is settled while the host starts. */
export interface HostFacts {
  readonly platform: NodeJS.Platform;
  readonly isPackaged: boolean;
  readonly version: string;
  /** Holds the folders `host` and `renderer-dist`. */
  readonly appDir: string;
  readonly settings: HostSettings;
  readonly profile: Profile;
  readonly log: HostLog;
  readonly fetch: HostFetch;
  readonly sessionStore: SessionStore;
  readonly rendererAssetFilenames: string[];
}

/** Everything that the host's modules share. There is one, handed to each function that needs it. */
export interface HostState extends HostFacts {
  isQuitting: boolean;
  /** The signed-in user's access token, as the main window last set it. Kept in memory only. */
  desktopAuthToken: string;
  serverSwitchInProgress: boolean;
  verifiedServerIdentity: Promise<void> | null;
  pendingDeepLinks: string[];

  localApiBridgeServer: Server | null;
  localApiBridgeOrigin: string;
  readonly bridgeActivity: BridgeActivity;

  mainWindow: BrowserWindow | null;
  mainWindowBeforeFullscreen: { bounds: Rectangle; maximized: boolean } | null;
  videoPlayerWindow: BrowserWindow | null;
  currentVideoPlayerPayload: VideoPlayerPayload;

  miniWindow: BrowserWindow | null;
  miniWindowLifecycle: MiniWindowLifecycle | null;
  miniWindowPinned: boolean;
  callFrameTickTimer: NodeJS.Timeout | null;
  lastKnownCallPresence: CallPresence | null;

  tray: Tray | null;
  lastKnownTrayState: TrayState;
  /** Until when, in milliseconds since the epoch, each tag is suppressed. */
  readonly recentNotificationTags: Map<string, number>;
  /** Each shown notification with its tag. One that nobody refers to is collected, and its click is lost. */
  readonly activeNotificationsByTag: Map<Notification, string>;

  /** The source that the next capture request takes without asking. */
  pendingSourceId: string;
  /** What was last shared in a joined call, so that a share that broke off can start again without the picker. */
  activeCallScreenShare: { sourceId: string; sessionKey: string } | null;
  readonly screenPickers: Set<BrowserWindow>;
  lastCaptureProbeAt: number;

  roomDeviceHost: RoomDeviceHost | null;
  remoteControlHost: RemoteControlHost | null;
  remoteControlCapture: RemoteControlCapture | null;

  desktopSentry: CrashClient | null;
  desktopLifecycleReporter: DesktopLifecycleReporter | null;
  updateClient: UpdateClient | null;
  updaterState: UpdaterState;
  /** Undoes the preparation of an install, should the installer fail and leave the application running. */
  recoverFromFailedInstall: (() => void) | null;
}

export function createHostState(facts: HostFacts): HostState {
  return {
    ...facts,
    isQuitting: false,
    desktopAuthToken: "",
    serverSwitchInProgress: false,
    verifiedServerIdentity: null,
    pendingDeepLinks: [],
    localApiBridgeServer: null,
    localApiBridgeOrigin: "",
    bridgeActivity: createBridgeActivity(),
    mainWindow: null,
    mainWindowBeforeFullscreen: null,
    videoPlayerWindow: null,
    currentVideoPlayerPayload: normalizeVideoPlayerPayload(),
    miniWindow: null,
    miniWindowLifecycle: null,
    miniWindowPinned: false,
    callFrameTickTimer: null,
    lastKnownCallPresence: null,
    tray: null,
    lastKnownTrayState: {
      unreadCount: 0,
      badgeLabel: "",
      hasActiveCall: false,
      activeCallId: "",
      activeCallLabel: "",
      incomingCall: false,
    },
    recentNotificationTags: new Map(),
    activeNotificationsByTag: new Map(),
    pendingSourceId: "",
    activeCallScreenShare: null,
    screenPickers: new Set(),
    lastCaptureProbeAt: -Infinity,
    roomDeviceHost: null,
    remoteControlHost: null,
    remoteControlCapture: null,
    desktopSentry: null,
    desktopLifecycleReporter: null,
    updateClient: null,
    updaterState: INITIAL_UPDATER_STATE,
    recoverFromFailedInstall: null,
  };
}
