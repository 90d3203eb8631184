import { useMemo } from "react";
import type { AvailabilityStatus, CallActivity } from "../../records/status.ts";
import { useSlice } from "../../runtime/context.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { realtimeLink } from "../../frame/realtime/realtimeLink.ts";
import { sessionState } from "../sessionState.ts";

export interface OwnPresence extends AvailabilityStatus {
  online: boolean;
  call_activity: CallActivity | undefined;
}

const NEVER_SET: AvailabilityStatus = { kind: "available", revision: 0 };

/** What goes with the own status. The status itself is part of the session. */
export const ownStatus = defineSlice("ownStatus", "account", () => ({
  /** Every way into the editor is drawn only while this holds. */
  statusEditorEnabled: false,
  statusDialogOpen: false,
  ownCallActivity: undefined as CallActivity | undefined,
}));

/** The own status with all that an avatar shows of it. */
export function useOwnPresence(): OwnPresence {
  const status = useSlice(sessionState, ({ session }) => session?.availabilityStatus ?? NEVER_SET);
  const online = useSlice(realtimeLink, (link) => link.realtimeState === "connected");
  const call_activity = useSlice(ownStatus, (own) => own.ownCallActivity);
  return useMemo(() => ({ ...status, online, call_activity }), [status, online, call_activity]);
}
