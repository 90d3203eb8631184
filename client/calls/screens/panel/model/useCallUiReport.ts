import { useEffect, useRef } from "react";
import { isSameRecord } from "../../../../records/sameRecord.ts";
import type { CallUiState } from "../../../state/callView.ts";
import { compactFailureText } from "../../compact/compactFailureText.ts";
import { buildMiniParticipantTiles } from "../tiles/tileRules.ts";
import type { CallPanelModel } from "./CallPanelModel.ts";

/** Tells the rest of the application this device's media, once for each change. */
export function useCallUiReport({ props, room, stage, fullscreen, stoppedNoticeVisible }: CallPanelModel): void {
  const reported = useRef<CallUiState>(null);
  useEffect(() => {
    const state: CallUiState = {
      microphoneMuted: room.selfMicrophoneMuted,
      cameraEnabled: room.selfVideoEnabled,
      microphonePending: room.pendingMicrophoneMuted !== null,
      cameraPending: room.pendingVideoEnabled !== null,
      microphonePendingTargetMuted: room.pendingMicrophoneMuted ?? undefined,
      cameraPendingTargetEnabled: room.pendingVideoEnabled ?? undefined,
      screenSharing: room.isScreenSharing,
      screenShareLifecycleState: room.screenShareLifecycleState,
      screenShareStoppedNoticeVisible: stoppedNoticeVisible,
      screenShareFullscreen: fullscreen.target?.kind === "screen-share",
      mediaFailure: compactFailureText(room),
      joined: room.joined,
      isInOtherTab: room.isInOtherTab,
      participantTiles: buildMiniParticipantTiles(stage.tiles, stage.featured),
    };
    if (isSameRecord(reported.current, state)) return;
    reported.current = state;
    props.onDesktopMediaStateChange(state);
  });
}
