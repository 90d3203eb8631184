import { useCallback, useEffect, useEffectEvent, useState } from "react";
import { screenPublication } from "../../../drawing/screen/annotationMessages.ts";
import type { ScreenAnnotationSession } from "../../../drawing/screen/ScreenAnnotationSession.ts";
import type { SharedScreen } from "../../../drawing/screen/sharedAnnotations.ts";
import { watchUntouchedScreen } from "../../../drawing/screen/untouchedScreen.ts";
import type { WhiteboardSheetSession } from "../../../drawing/sheet/WhiteboardSheetSession.ts";
import type { CallRoomHandle } from "../../../engine/room/CallRoomHandle.ts";
import type { CallPanelProps } from "../CallPanelProps.ts";
import type { CallFlags } from "./flagRules.ts";

/** Code that one call has loaded is there for the next. */
let hasDrawingCode = false;

/** What can be drawn on in this call. The sessions come from `DrawingHolder`, once somebody has woken it. */
export function useDrawingSessions(props: CallPanelProps, room: CallRoomHandle, flags: CallFlags) {
  const { call, whiteboardSessionId = "", whiteboardSupported = false } = props;
  const [isAwake, setAwake] = useState(hasDrawingCode);
  /** Null until the drawing code has taken over. */
  const [taken, take] = useState<{ session: ScreenAnnotationSession | null } | null>(
    hasDrawingCode ? { session: null } : null,
  );
  const [sheet, setSheet] = useState<WhiteboardSheetSession | null>(null);
  const [continuity] = useState(() => ({}));
  const screen = flags.live && flags.hasSharedScreen ? sharedScreen(room, call.id, continuity) : null;
  const wake = () => setAwake(true);
  useUntouchedScreen(taken ? null : screen, wake);

  return {
    isAwake,
    wake,
    /** Null where no screen is shared. */
    screen,
    /** Never those of an earlier screen. */
    annotations: taken?.session?.source === screen?.source ? (taken?.session ?? null) : null,
    takeAnnotations: useCallback((session: ScreenAnnotationSession | null) => {
      hasDrawingCode = true;
      take({ session });
    }, []),
    /** Empty where no sheet can be. */
    sheetSessionId: flags.live && flags.conference && whiteboardSupported ? whiteboardSessionId : "",
    sheet,
    setSheet,
  };
}

function sharedScreen(handle: CallRoomHandle, callId: string, continuity: object): SharedScreen | null {
  const { annotationRoom: room, screenShareParticipant } = handle;
  const presenter = screenShareParticipant?.livekit_identity;
  const source = room && presenter && screenPublication(room, presenter)?.trackSid;
  return source ? { room, callId, presenter, source, continuity } : null;
}

function useUntouchedScreen(screen: SharedScreen | null, wake: () => void): void {
  const { room, presenter, source } = screen ?? {};
  const onDrawing = useEffectEvent(wake);
  useEffect(
    () => (room && presenter && source ? watchUntouchedScreen(room, presenter, source, () => onDrawing()) : undefined),
    [room, presenter, source],
  );
}
