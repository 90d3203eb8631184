import type { ScreenShareLifecycleState } from "../../../../shared/desktop/callPresence.ts";
import { errorMessageOf, errorNameOf } from "../room/roomErrors.ts";

export type ScreenShareRecoveryTrigger =
  | "capture_ended"
  | "publication_lost"
  | "room_disconnected"
  | "room_connected"
  | "room_reconnected"
  | "signal_connected"
  | "manual_retry";

export type ScreenShareRecoveryDecision =
  | "stop_for_conflict"
  | "republish"
  | "recover_capture"
  | "needs_user_action"
  | "wait_for_room";

interface RecoveryFacts {
  roomConnected: boolean;
  liveCapture: boolean;
  desktopApp: boolean;
  remoteShareActive: boolean;
}

const RECOVERING = ["recovering_publication", "recovering_capture"] as const;
const UNDER_WAY = ["active", ...RECOVERING, "needs_user_action", "stopping", "failed", "idle"] as const;

const NEXT_STATES: Record<ScreenShareLifecycleState, readonly ScreenShareLifecycleState[]> = {
  idle: ["starting", ...RECOVERING],
  starting: UNDER_WAY,
  active: UNDER_WAY,
  recovering_publication: UNDER_WAY,
  recovering_capture: UNDER_WAY,
  needs_user_action: ["starting", ...RECOVERING, "stopping", "failed", "idle"],
  stopping: ["idle"],
  failed: ["starting", ...RECOVERING, "stopping", "idle"],
};

/** A step that is not allowed changes nothing: events of the room arrive in any state. */
export function transitionScreenShare(
  state: ScreenShareLifecycleState,
  next: ScreenShareLifecycleState,
): ScreenShareLifecycleState {
  return NEXT_STATES[state].includes(next) ? next : state;
}

export function isRecovering(state: ScreenShareLifecycleState): boolean {
  return state === "recovering_publication" || state === "recovering_capture";
}

export function needsUserAction(state: ScreenShareLifecycleState): boolean {
  return state === "needs_user_action" || state === "failed";
}

/** For a share that is wanted and not on air. */
export function decideScreenShareRecovery(facts: RecoveryFacts): ScreenShareRecoveryDecision {
  if (facts.remoteShareActive) return "stop_for_conflict";
  if (!facts.roomConnected) return "wait_for_room";
  if (facts.liveCapture) return "republish";
  return facts.desktopApp ? "recover_capture" : "needs_user_action";
}

export function isCaptureCancelled(error: unknown): boolean {
  return (
    ["NotAllowedError", "AbortError", "NotFoundError"].includes(errorNameOf(error)) ||
    /permission denied|notallowed|aborted|cancell?ed/i.test(errorMessageOf(error))
  );
}
