export type CallSessionType = "call" | "conference";

export type ScreenShareLifecycleState =
  | "idle"
  | "starting"
  | "active"
  | "recovering_publication"
  | "recovering_capture"
  | "needs_user_action"
  | "stopping"
  | "failed";

/** One tile of the compact call window. */
export interface MiniParticipantTile {
  id: string;
  label: string;
  avatarUrl: string;
  microphoneMuted: boolean;
  activeSpeaker: boolean;
  hasVideo: boolean;
  screenSharing: boolean;
  isSelf?: boolean;
  /** To be shown, unless somebody shows their screen. */
  featured?: boolean;
}

/**
 * What the main window tells the host about the current call or conference. The host reads only the required
 * fields, and hands the whole record on to the compact call window.
 */
export interface CallPresence {
  sessionType: CallSessionType;
  sessionId: string;
  joined: boolean;
  incoming: boolean;
  microphoneMuted: boolean;
  cameraEnabled: boolean;
  screenSharing: boolean;
  screenShareLifecycleState: ScreenShareLifecycleState;

  title?: string;
  subtitle?: string;
  kind?: "audio" | "video";
  startedAt?: string;
  participantCount?: number;
  attendanceLabel?: string;
  participantLabel?: string;
  avatarUrl?: string;
  unreadCount?: number;
  microphonePending?: boolean;
  cameraPending?: boolean;
  microphonePendingTargetMuted?: boolean;
  cameraPendingTargetEnabled?: boolean;
  screenShareStoppedNoticeVisible?: boolean;
  screenShareFullscreen?: boolean;
  /** A sentence for the user, for as long as something is wrong with the media. */
  mediaFailure?: string;
  participantTiles?: MiniParticipantTile[];
  miniLiveKitUrl?: string;
  miniJoinToken?: string;
}

export type CallAction =
  | "resume-call"
  | "answer-audio"
  | "answer-video"
  | "toggle-microphone"
  | "toggle-camera"
  | "toggle-screen-share"
  | "hangup"
  | "return-to-call"
  | "open-main-window";

export interface CallActionRequest {
  action: CallAction;
  /** Of a toggle: what its label promised. Presses that pile up before a busy main window must not undo one another. */
  turnOn?: boolean;
  sessionId?: string;
  sessionType?: CallSessionType;
  /** Set by the host: the session id of a call, empty for a conference. */
  callId?: string;
}
