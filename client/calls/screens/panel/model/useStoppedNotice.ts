import { useEffect, useState } from "react";
import type { ScreenShareLifecycleState } from "../../../../../shared/desktop/callPresence.ts";
import type { CallRoomHandle } from "../../../engine/room/CallRoomHandle.ts";

const NOTICE_MS = 10_000;

/** Whether to say that the own share has stopped: for a while after each way in which it did. */
export function useStoppedNotice(room: CallRoomHandle): boolean {
  const { screenShareLifecycleState, screenShareNeedsUserAction, isScreenSharing } = room;
  const [dismissed, dismiss] = useState<ScreenShareLifecycleState | null>(null);
  useEffect(() => {
    if (!screenShareNeedsUserAction) return;
    const timer = setTimeout(() => dismiss(screenShareLifecycleState), NOTICE_MS);
    return () => {
      clearTimeout(timer);
      dismiss(null);
    };
  }, [screenShareLifecycleState, screenShareNeedsUserAction]);
  // A screen that is still captured looks shared, though nobody sees it, and the notice is the only way to resume it.
  return screenShareNeedsUserAction && (isScreenSharing || dismissed !== screenShareLifecycleState);
}
