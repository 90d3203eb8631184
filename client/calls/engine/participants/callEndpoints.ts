import type { Call, CallEndpoint, CallParticipantState } from "../../../records/call.ts";
import type { RoomParticipant, RoomParticipantState } from "../../../../shared/rooms/roomRecords.ts";

/** A person's device or a meeting room's. A room has no user and no device id: both are empty. */
export interface StageParticipant extends Omit<CallEndpoint, "state"> {
  kind: "human" | "room";
  livekit_identity: string;
  state: CallParticipantState;
  room_id?: string;
  room_state?: RoomParticipantState;
  error_code?: string;
}

const STATE_TEXTS: Record<CallParticipantState, string> = {
  joined: "В звонке",
  ringing: "Вызываем…",
  declined: "Отклонил(а)",
  missed: "Не ответил(а)",
  left: "Покинул(а)",
};

export function listCallEndpoints(call: Pick<Call, "id" | "endpoints" | "room_participants">): StageParticipant[] {
  const people = (call.endpoints ?? []).map((endpoint): StageParticipant => ({
    ...endpoint,
    kind: "human",
    livekit_identity: endpoint.livekit_identity ?? "",
  }));
  return [...people, ...roomParticipantEndpoints(call.id, call.room_participants)];
}

export function roomParticipantEndpoints(callId: string, rooms: readonly RoomParticipant[] = []): StageParticipant[] {
  return rooms.flatMap((room): StageParticipant | [] => {
    if (!room.livekit_identity || (room.state !== "joined" && room.state !== "reconnecting")) return [];
    return {
      kind: "room",
      user_id: "",
      device_id: "",
      room_id: room.room_id,
      room_state: room.state,
      error_code: room.error_code,
      call_id: callId,
      livekit_identity: room.livekit_identity,
      display_name: room.name,
      endpoint_label: room.name,
      avatar_version: 0,
      state: "joined",
      joined_at: room.joined_at,
      video_enabled: room.camera_enabled,
      microphone_muted: !room.microphone_enabled,
      camera_muted: !room.camera_enabled,
      publishing_audio: room.observed_microphone,
      publishing_video: room.observed_camera,
    };
  });
}

export function meetingRoomEndpointLabel({ room_state, error_code, camera_muted }: StageParticipant): string {
  if (room_state === "reconnecting") return "Переговорная · восстанавливаем соединение";
  if (error_code && error_code !== "ok") return "Переговорная · проверьте оборудование";
  return camera_muted ? "Переговорная · камера выключена" : "Переговорная";
}

export function endpointStatusText(endpoint: StageParticipant): string {
  if (endpoint.kind === "room") return meetingRoomEndpointLabel(endpoint);
  if (endpoint.state === "joined" && endpoint.publishing_video) return "В звонке · видео";
  return STATE_TEXTS[endpoint.state] ?? "";
}
