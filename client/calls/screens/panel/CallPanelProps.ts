import type { ReactNode } from "react";
import type { CallRoomInput } from "../../engine/room/CallRoomHandle.ts";
import type { CallSurfacePresentation, CallUiState, PictureInPictureState } from "../../state/callView.ts";
import type { ConferencePanelProps } from "./ConferencePanelProps.ts";

export interface InviteCandidate {
  user_id: string;
  display_label: string;
}

/** The panel starts afresh only when it is mounted anew: give it the call's id as its key. */
export interface CallPanelProps extends Omit<CallRoomInput, "visibleVideoIdentities" | "videoSubscriptionsEnabled"> {
  presentation: CallSurfacePresentation;
  isPhoneLayout: boolean;
  /** The running meeting of a conference, and whether it can have a drawing sheet. */
  whiteboardSessionId?: string;
  whiteboardSupported?: boolean;
  inviteCandidates: readonly InviteCandidate[];
  /** Makes it the panel of a conference. */
  conference?: ConferencePanelProps;
  /** Stands beside the panel while it is shown in full. */
  side?: ReactNode;
  /** Also joins on this device while another one is in the call. */
  onAnswer: (withVideo: boolean) => unknown;
  onDecline: () => unknown;
  onLeave: () => unknown;
  onClose: () => unknown;
  onMinimize?: () => unknown;
  onAddParticipants: (userIds: string[]) => unknown;
  onDesktopMediaStateChange: (state: CallUiState) => void;
  onDesktopFullscreenChange: (fullScreen: boolean) => unknown;
  onOpenMiniWindow: (options: { hideMain: boolean }) => unknown;
  onCloseMiniWindow: () => unknown;
  /** These four serve the picture-in-picture window. */
  compactTitle?: string;
  compactSubtitle?: ReactNode;
  onRestore?: () => unknown;
  onPictureInPictureStateChange?: (state: PictureInPictureState) => void;
}
