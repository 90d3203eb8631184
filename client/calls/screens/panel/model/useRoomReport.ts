import { useEffect, useEffectEvent } from "react";
import type { CallRoomHandle } from "../../../engine/room/CallRoomHandle.ts";
import type { CallPanelProps } from "../CallPanelProps.ts";
import type { RoomReport } from "../ConferencePanelProps.ts";

const NOTHING: RoomReport = { isConnected: false, identities: [], mutedByUser: {} };

/** Nobody knows better who is in a conference than its media room. A laptop that only shows its screen is not there itself. */
export function useRoomReport(
  { call, currentUserId, currentDeviceId, conference }: CallPanelProps,
  room: CallRoomHandle,
) {
  const { joined, roomState, connectedParticipantIds, participantMedia, selfMicrophoneMuted } = room;
  const { endpoints, presentation_only } = call;
  const report = useEffectEvent((told: RoomReport) => conference?.onRoomReport(told));
  const reports = conference !== undefined && !presentation_only;

  useEffect(() => {
    if (!reports) return;
    const mutedByUser: Record<string, boolean> = {};
    for (const one of endpoints ?? []) {
      if (one.state !== "joined") continue;
      const isSelf = one.user_id === currentUserId && one.device_id === currentDeviceId;
      const heard = participantMedia[one.livekit_identity ?? ""];
      const muted = isSelf ? selfMicrophoneMuted : (heard?.audioMuted ?? one.microphone_muted === true);
      mutedByUser[one.user_id] = muted && (mutedByUser[one.user_id] ?? true);
    }
    report({ isConnected: joined && roomState === "connected", identities: connectedParticipantIds, mutedByUser });
  }, [
    reports,
    endpoints,
    currentUserId,
    currentDeviceId,
    joined,
    roomState,
    connectedParticipantIds,
    participantMedia,
    selfMicrophoneMuted,
  ]);
  useEffect(() => (reports ? () => report(NOTHING) : undefined), [reports]);
}
