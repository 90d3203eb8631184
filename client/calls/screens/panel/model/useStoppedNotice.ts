import { useEffect, useState } from "react";
import type { CallRoomHandle, ScreenShareLifecycleState } from "../../../engine/room/CallRoomHandle.ts";

const NOTICE_MS = 10_000;

/** Whether to say that the own share has stopped: for a while after each way in which it did. */
export function useStoppedNotice({ screenShareLifecycleState, screenShareNeedsUserAction }: CallRoomHandle): boolean {
  const [dismissed, dismiss] = useState<ScreenShareLifecycleState | null>(null);
  useEffect(() => {
    if (!screenShareNeedsUserAction) return;
    const timer = setTimeout(() => dismiss(screenShareLifecycleState), NOTICE_MS);
    return () => {
      clearTimeout(timer);
      dismiss(null);
    };
  }, [screenShareLifecycleState, screenShareNeedsUserAction]);
  return screenShareNeedsUserAction && dismissed !== screenShareLifecycleState;
}
