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

/** Carries out what is pressed in the tray and in the compact window. */
export function useDesktopCallActions(inputs: DesktopCallActionInputs): void {
  const perform = useEffectEvent(({ action, turnOn }: Record<string, unknown>) => {
    if (!isPanelAction(action)) return;
    const { callId, room, supportsVideoRoom } = inputs;
    const { joined, isScreenSharing, roomState } = room;
    const facts = { action, joined, supportsVideoRoom, isScreenSharing, roomState, callId };
    console.info(`[desktop-qa] call panel action received ${JSON.stringify(facts)}`);
    const wantsOn = (isOn: boolean) => (typeof turnOn === "boolean" ? turnOn : !isOn);

    if (action === "toggle-fullscreen") {
      if (room.screenShareTrack && room.screenShareParticipant) inputs.toggleScreenShareFullscreen();
    } else if (action === "toggle-microphone") {
      if (joined) room.setMicrophoneMuted(!wantsOn(!room.selfMicrophoneMuted));
    } else if (joined && supportsVideoRoom) {
      const isSharing = isScreenSharing || room.screenShareRecovering;
      if (action === "toggle-camera") room.setVideoEnabled(wantsOn(room.selfVideoEnabled));
      else if (action === "toggle-screen-share" && !wantsOn(isSharing)) void room.stopScreenShare();
      // A screen that the room would not take is still captured, and waits to be resumed.
      else if (!isSharing || room.screenShareNeedsUserAction) void room.startScreenShare();
    }
  });

  useEffect(() => {
    const listener = (event: Event) => event instanceof CustomEvent && perform(asRecord(event.detail));
    window.addEventListener(DESKTOP_CALL_ACTION_EVENT, listener);
    return () => window.removeEventListener(DESKTOP_CALL_ACTION_EVENT, listener);
  }, []);
}
