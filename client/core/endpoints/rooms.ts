import type { JsonRecord } from "../../records/json.ts";
import type { RoomParticipant } from "../../../shared/rooms/roomRecords.ts";
import type { MeetingRoom, RoomActionRequest, SpaceRoom } from "../../records/meetingRoom.ts";
import { apiRequest, type HttpMethod } from "../requests/apiRequest.ts";
import { route } from "./wire.ts";

/** These are told by the method. Any other action is posted to a segment of its name. */
const METHOD_OF_ACTION = new Map<string, HttpMethod>([
  ["create", "POST"],
  ["rename", "PATCH"],
  ["delete", "DELETE"],
]);

export function apiListConferenceRooms(token: string, sessionId: string) {
  return apiRequest<{ rooms?: MeetingRoom[]; room_participants?: RoomParticipant[]; enabled?: boolean }>(
    route`/v1/conference-sessions/${sessionId}/rooms`,
    { token },
  );
}

export function apiConferenceRoomAction(token: string, sessionId: string, request: RoomActionRequest) {
  return apiRequest(route`/v1/conference-sessions/${sessionId}/rooms`, { method: "POST", token, body: request });
}

export function apiListSpaceRooms(token: string, spaceId: string) {
  return apiRequest<{ rooms?: SpaceRoom[]; enabled?: boolean }>(route`/v1/spaces/${spaceId}/rooms`, { token });
}

export function apiRoomAdminAction(
  token: string,
  spaceId: string,
  roomId: string | undefined,
  action: string,
  body: object = {},
) {
  const method = METHOD_OF_ACTION.get(action);
  const path =
    route`/v1/spaces/${spaceId}/rooms` + (roomId ? route`/${roomId}` : "") + (method ? "" : route`/${action}`);
  return apiRequest(path, { method: method ?? "POST", token, body });
}

export function apiGetRoomDeviceCapabilities() {
  return apiRequest<{ enabled?: boolean }>("/v1/room-devices/capabilities");
}

/** The suffix goes in as it is: "", "/{id}" or "/{id}/revoke". */
export function apiRemoteControlSessions<Reply = JsonRecord>(
  token: string,
  suffix: string,
  method: HttpMethod,
  body?: object,
) {
  return apiRequest<Reply>(`/v1/remote-control/sessions${suffix}`, { method, token, body });
}
