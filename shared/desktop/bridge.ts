import type { RoomMediaStatus, RoomSnapshot } from "../rooms/roomBridge.ts";
import type { RemoteControlHostEvent } from "../remoteControl/hostEvents.ts";
import type { CallActionRequest, CallPresence } from "./callPresence.ts";

/** The class of the composer's editable area. The plain-paste shortcut counts only inside it. */
export const COMPOSER_INPUT_CLASS = "composerRichInput";

/** A click inside an element with this attribute allows one `pastePlainText()`. */
export const PLAIN_PASTE_ATTRIBUTE = "data-composer-plain-paste";

/** The name of the only popup that the host lets the client open: sign-in to an AI assistant's tool. */
export const TOOL_AUTH_WINDOW_NAME = "messenger-tool-auth";

declare global {
  /** Present in windows of the desktop host, absent in a browser. */
  var velmoDesktop: DesktopBridge | undefined;
}

/** Everything that a page can ask of the desktop host. */
export interface DesktopBridge {
  room: { active: boolean; request(action: string, input?: unknown): Promise<unknown> };
  remoteControlContext(context: RemoteControlContext | null): Promise<RemoteControlSupport>;
  remoteControlPacket(payload: { sender: string; bytes: number[] }): Promise<void>;
  remoteControlStop(): Promise<void>;
  /** The local API bridge, ending in "/api". */
  apiBaseUrl: string;
  realtimeBaseUrl: string;
  getServers(): Promise<ServerSelectionState>;
  probeServer(address: string): Promise<ServerRecord>;
  /** Restarts the application, so a success is never seen. Null selects the default server. */
  selectServer(selected: ServerRecord | null): Promise<Outcome>;
  readSession(): { value?: unknown; error?: string };
  /** Null deletes the stored session. */
  writeSession(value: StoredSession | null): { ok?: true; error?: string };
  saveOfficeOriginal(request: OfficeSaveRequest): Promise<"saved" | "cancelled">;
  cancelOfficeSave(id: string): void;
  publicAppUrl: string;
  /** In the main window this also hands over, once, the deep links that are waiting. */
  getState(): Promise<DesktopState>;
  showNotification(request: DesktopNotificationRequest): Promise<NotificationOutcome>;
  closeNotification(tag: string): Promise<{ closed: boolean }>;
  updateTrayState(update: TrayStateUpdate): Promise<Outcome>;
  listScreenSources(): Promise<ScreenSourceView[]>;
  selectScreenSource(): Promise<ScreenSourceView | null>;
  setScreenSource(sourceId: string): Promise<Outcome>;
  prepareScreenShareRecovery(): Promise<{ available: boolean }>;
  clearScreenShareRecoverySource(): Promise<Outcome>;
  focusWindow(): Promise<Outcome>;
  checkForUpdates(): Promise<UpdaterState>;
  ensureMediaAccess(request: MediaAccessRequest): Promise<MediaAccessReport>;
  quitAndInstallUpdate(): Promise<Outcome>;
  openExternal(target: string): Promise<Outcome>;
  setLaunchOnLogin(enabled: boolean): Promise<Outcome>;
  dispatchCallAction(request: CallActionRequest): Promise<Outcome>;
  setMiniWindowVisible(request: MiniWindowRequest): Promise<Outcome>;
  setMiniWindowLayout(request: { fullscreenShareMode?: string }): Promise<Outcome>;
  toggleWindowFullscreen(): Promise<FullscreenOutcome>;
  setWindowFullscreen(fullScreen: boolean): Promise<FullscreenOutcome>;
  openVideoPlayer(payload: Partial<VideoPlayerPayload>): Promise<Outcome>;
  getVideoPlayerPayload(): Promise<Partial<VideoPlayerPayload>>;
  searchWeb(request: WebSearchRequest): Promise<{ results: WebSearchResult[] }>;
  copyText(text: string): Promise<Outcome>;
  copyImage(image: { bytes: Uint8Array | ArrayBuffer; mimeType?: string }): Promise<Outcome>;
  /** Works once, within 1.5 s of the plain-paste shortcut or button. */
  pastePlainText(): Promise<boolean>;
  /** Works within 1.5 s of a paste by the user. */
  hasClipboardFiles(): boolean;
  /** Works once, within 1.5 s of a paste by the user; otherwise the answer is an empty list. */
  readClipboardFiles(): Promise<ClipboardFilesResult | []>;
  /** The empty text signs out. */
  setAuthToken(token: string): Promise<Outcome>;
  closeCurrentWindow(): Promise<Outcome>;
  /** Deep links that came before the first subscriber are given to that subscriber. */
  subscribe(handler: (event: DesktopEvent) => void): () => void;
}

export interface Outcome {
  ok: boolean;
}

export interface FullscreenOutcome extends Outcome {
  fullScreen: boolean;
}

export interface DesktopState {
  /** "darwin", "win32" or "linux". */
  platform: string;
  isPackaged: boolean;
  version: string;
  updater: UpdaterState;
  pendingDeepLinks: string[];
  callPresence: CallPresence | null;
  unreadCount: number;
  /** The asking page is the compact call window. */
  miniMode: boolean;
  miniWindowVisible: boolean;
  mainWindowVisible: boolean;
  crashReporting: {
    enabled: boolean;
    dsn: string;
    environment: string;
    release: string;
    rendererAssetFilenames: string[];
  };
  lifecycleTelemetryEnabled: boolean;
}

export interface DesktopEventPayloads {
  "deep-link": { url: string };
  updater: UpdaterState;
  "call-presence": { callPresence: CallPresence | null };
  "mini-window": { visible: boolean; pinned: boolean };
  lifecycle: { kind: LifecycleKind };
  "tray-action": CallActionRequest;
  "notification-action": NotificationAction;
  "call-frame-tick": { timestamp: number };
  "room-media": RoomMediaStatus;
  "room-mode": RoomSnapshot;
  "remote-control": RemoteControlHostEvent;
}

export type DesktopEventName = keyof DesktopEventPayloads;

export type DesktopEvent = {
  [Name in DesktopEventName]: { channel: Name; payload: DesktopEventPayloads[Name] };
}[DesktopEventName];

export type LifecycleKind =
  | "window-hidden"
  | "focus"
  | "blur"
  | "enter-full-screen"
  | "leave-full-screen"
  | "show"
  | "hide"
  | "minimize"
  | "resume";

export type UpdaterStatus = "idle" | "checking" | "available" | "downloading" | "downloaded" | "error";

export interface UpdaterState {
  status: UpdaterStatus;
  message: string;
  /** The last version reported as available or downloaded. */
  version: string;
  downloadPercent: number;
  readyToRestart: boolean;
  errorMessage: string;
  /** The update client's progress record while downloading. */
  extra: { percent?: number } | null;
}

export interface TrayState {
  unreadCount: number;
  badgeLabel: string;
  hasActiveCall: boolean;
  activeCallId: string;
  activeCallLabel: string;
  incomingCall: boolean;
}

/** A null `callPresence` clears the presence; an absent one leaves it as it is. */
export interface TrayStateUpdate extends Partial<TrayState> {
  callPresence?: CallPresence | null;
}

export interface MiniWindowRequest {
  visible: boolean;
  pin?: boolean;
  hideMain?: boolean;
}

/** Comes back untouched as the event "notification-action" when the notification is clicked. */
export interface NotificationAction {
  conversationId?: string;
  callId?: string;
  sessionId?: string;
  sessionType?: string;
  action?: string;
  url?: string;
}

export interface DesktopNotificationRequest {
  title?: string;
  body?: string;
  silent?: boolean;
  urgency?: "low" | "normal" | "critical";
  tag?: string;
  action?: NotificationAction;
  url?: string;
}

export interface NotificationOutcome {
  delivered: boolean;
  deduplicated?: boolean;
}

export interface ServerRecord {
  origin: string;
  instanceId: string;
  displayName: string;
  schemaVersion: 1;
  apiVersion: 1;
  methods: string[];
  ssoPolicy: "optional" | "required";
  pushMode: "none" | "direct" | "relay";
}

export interface ServerSelectionState {
  /** Null while the default server is in use. */
  active: ServerRecord | null;
  defaultOrigin: string;
  remembered: ServerRecord[];
}

/** The least that the host asks of a session. It stores the record whole. */
export interface StoredSession {
  accessToken: string;
  refreshToken: string;
  user: { id: string };
}

export interface OfficeSaveRequest {
  /** A random UUID. */
  id: string;
  token: string;
  filename: string;
  bytes: Uint8Array;
}

export interface MediaAccessRequest {
  camera?: boolean;
  microphone?: boolean;
  screen?: boolean;
}

export type MediaAccessStatus = "granted" | "denied" | "not-determined" | "restricted" | "unknown" | "not-requested";

export interface MediaAccessReport {
  camera: MediaAccessStatus;
  microphone: MediaAccessStatus;
  screen: MediaAccessStatus;
  platform?: string;
  /** These three come on macOS when the screen was asked for. */
  screenPermissionAppName?: string;
  screenPermissionAppPath?: string;
  screenPermissionMessage?: string;
}

export interface ScreenSourceView {
  id: string;
  name: string;
  kind: "screen" | "window";
  displayId: string;
  appIconDataUrl: string;
  thumbnailDataUrl: string;
}

export interface VideoPlayerPayload {
  url: string;
  filename: string;
  currentTime: number;
  muted: boolean;
  volume: number;
  playbackRate: number;
}

export interface WebSearchRequest {
  query?: string;
  language?: string;
  category?: string;
  limit?: number;
}

export interface WebSearchResult {
  title: string;
  url: string;
  snippet: string;
  engine: string;
}

export interface ClipboardFile {
  name: string;
  type: string;
  lastModified: number;
  bytes: Uint8Array;
}

export interface ClipboardRejection {
  code: "too_many_files" | "unreadable_file" | "file_too_large" | "total_too_large" | "file_changed";
  name?: string;
  maxBytes?: number;
  maxFileCount?: number;
}

export interface ClipboardFilesResult {
  files: ClipboardFile[];
  rejection: ClipboardRejection | null;
}

export interface RemoteControlContext {
  enabled: boolean;
  connected: boolean;
  context_type: "conference";
  context_id: string;
  identity: string;
  track_sid: string;
}

export interface RemoteControlSupport {
  supported: boolean;
  platform?: string;
  permission?: unknown;
}
