import { useEffect, useEffectEvent } from "react";
import { asRecord } from "../../../../shared/untrusted.ts";
import type { CallRoomHandle } from "../../engine/room/CallRoomHandle.ts";
import { DESKTOP_CALL_ACTION_EVENT, isPanelAction } from "../../state/desktopCallActions.ts";

interface DesktopCallActionInputs {
  callId: string;
  room: CallRoomHandle;
  supportsVideoRoom: boolean;
  toggleScreenShareFullscreen(): void;
}

/** Carries out what is pressed in the tray and in the compact window. They show a change under way as done, so a press undoes it. */
export function useDesktopCallActions(inputs: DesktopCallActionInputs): void {
  const perform = useEffectEvent((action: unknown) => {
    if (!isPanelAction(action)) return;
    const { callId, room, supportsVideoRoom } = inputs;
    const { joined, isScreenSharing, roomState } = room;
    const facts = { action, joined, supportsVideoRoom, isScreenSharing, roomState, callId };
    console.info(`[desktop-qa] call panel action received ${JSON.stringify(facts)}`);

    if (action === "toggle-fullscreen") {
      if (room.screenShareTrack && room.screenShareParticipant) inputs.toggleScreenShareFullscreen();
    } else if (action === "toggle-microphone") {
      if (joined) room.setMicrophoneMuted(!(room.pendingMicrophoneMuted ?? room.selfMicrophoneMuted));
    } else if (joined && supportsVideoRoom) {
      if (action === "toggle-camera") room.setVideoEnabled(!(room.pendingVideoEnabled ?? room.selfVideoEnabled));
      else if (!isScreenSharing && !room.screenShareRecovering) void room.startScreenShare();
      else if (action === "toggle-screen-share") void room.stopScreenShare();
      // Still captured, but the room would not take it.
      else if (room.screenShareNeedsUserAction) void room.startScreenShare();
    }
  });

  useEffect(() => {
    const listener = (event: Event) => event instanceof CustomEvent && perform(asRecord(event.detail).action);
    window.addEventListener(DESKTOP_CALL_ACTION_EVENT, listener);
    return () => window.removeEventListener(DESKTOP_CALL_ACTION_EVENT, listener);
  }, []);
}
