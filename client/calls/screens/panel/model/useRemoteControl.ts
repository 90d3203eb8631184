import { useEffect, useEffectEvent, useState } from "react";
import type { RemoteControl } from "../../../remoteControl/RemoteControlEnds.tsx";
import type { CallRoomHandle } from "../../../engine/room/CallRoomHandle.ts";
import type { CallSurfacePresentation } from "../../../state/callView.ts";
import type { CallPanelProps } from "../CallPanelProps.ts";
import type { DrawingControls } from "./useDrawing.ts";

export type RemoteControlUse = ReturnType<typeof useRemoteControl>;

/** Whether the computer behind the shared screen can be controlled from here, and what has come of it. */
export function useRemoteControl(
  { conference, whiteboardSessionId: contextId = "" }: CallPanelProps,
  { roomState }: CallRoomHandle,
  { screen, isDrawing, setDrawing }: DrawingControls,
  presentation: CallSurfacePresentation,
) {
  const [control, setControl] = useState<RemoteControl | null>(null);
  const [toolbarHost, toolbarHostRef] = useState<HTMLElement | null>(null);
  const isHost = screen !== null && screen.presenter === screen.room.localParticipant.identity;
  const mayTakePart = conference?.remoteControlEnabled && (isHost || conference.canRequestRemoteControl);
  const isFull = presentation === "full";

  const stop = useEffectEvent(() => control?.link.stop());
  const release = useEffectEvent(() => control?.link.send({ type: "release" }));
  useEffect(() => {
    if (isDrawing) stop();
  }, [isDrawing]);
  useEffect(() => {
    if (!isFull) release();
  }, [isFull]);

  return {
    /** Null where nothing can be controlled. */
    screen: mayTakePart && contextId && roomState === "connected" ? screen : null,
    contextId,
    control,
    setControl,
    isBusy: control !== null && (control.state !== "idle" || control.hosting),
    /** Mouse and keyboard go to the remote computer. */
    isSteering: control?.state === "active" && !isDrawing,
    request() {
      setDrawing(false);
      control?.link.request();
    },
    toolbarHost,
    toolbarHostRef,
  };
}
