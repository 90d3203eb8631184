import type { Room } from "livekit-client";
import type { Call } from "../../../records/call.ts";

export function logCallStep(callId: string, name: string, details?: unknown): void {
  if (isCallLogOn()) console.debug("[call:web]", callId, name, details ?? {});
}

/** Who the server lists, beside who is in the room. */
export function logCallRoster(call: Call, room: Room, name: string, details?: object): void {
  if (!isCallLogOn()) return;
  console.info("[call:web:roster]", call.id, name, {
    roomId: call.room_id,
    roomName: call.room_name,
    localIdentity: room.localParticipant.identity,
    roomState: room.state,
    remoteIdentities: [...room.remoteParticipants.keys()],
    endpointIdentities: call.endpoints?.map((endpoint) => ({
      identity: endpoint.livekit_identity,
      state: endpoint.state,
      current: endpoint.is_current_device,
      audio: endpoint.publishing_audio,
      video: endpoint.publishing_video,
    })),
    ...details,
  });
}

function isCallLogOn(): boolean {
  return globalThis.location?.search.includes("debugCall=1") ?? false;
}
