import type { ConferenceRecording } from "../../../records/conference.ts";
import type { AttendanceSnapshot } from "../../state/conferences/attendanceRules.ts";

/** What the media room of a conference tells of those who are in it. */
export interface RoomReport {
  isConnected: boolean;
  identities: readonly string[];
  /** By user. Muted means on every device. */
  mutedByUser: Readonly<Record<string, boolean>>;
}

/** What a conference has and a call has not. A control without its callback is not offered. */
export interface ConferencePanelProps {
  attendance: AttendanceSnapshot;
  roomCount: number;
  /** People who ask to be let in. */
  pendingCount: number;
  unreadCount: number;
  isChatOpen: boolean;
  recording?: ConferenceRecording;
  recordingBusy: boolean;
  /** The list of chats has made room for the meeting. */
  isExpanded: boolean;
  onToggleExpanded?: () => unknown;
  /** For a browser: the same conference in the installed app. */
  appLink?: string;
  /** The computer behind a shared screen can be controlled, if its user agrees. */
  remoteControlEnabled: boolean;
  canRequestRemoteControl: boolean;
  onRoomReport: (report: RoomReport) => void;
  /** A second press closes the list again. */
  onOpenParticipants: () => unknown;
  onShowRequests: () => unknown;
  onOpenChat: () => unknown;
  onOpenModeration?: () => unknown;
  onInviteParticipants?: () => unknown;
  onInviteRoom?: () => unknown;
  onCopyLink?: () => unknown;
  onToggleRecording?: () => unknown;
  onRetryTranscription?: () => unknown;
}
