import { type Call, isEndedCallStatus } from "../../../records/call.ts";
import type { StageParticipant } from "../participants/callEndpoints.ts";
import type { RoomConnectionState } from "./CallRoomHandle.ts";

const LARGEST_DIRECT_CALL = 5;

export interface JoinSituation {
  call: Call;
  ownEndpoint: StageParticipant | null;
  currentUserId: string;
  currentDeviceId: string;
  roomState: RoomConnectionState;
  holdsRoom: boolean;
}

export function isConferenceRoom(call: Pick<Call, "max_participants">): boolean {
  return (call.max_participants ?? 0) > LARGEST_DIRECT_CALL;
}

export function isBridgedCallRoom(call: Pick<Call, "room_name">): boolean {
  return /^velmo-(bridge|inbound)-/.test(call.room_name?.trim() ?? "");
}

/** This device rings, and its user has not answered. A bridged call rings for its creator too. */
export function isIncomingCall(call: Call, userId: string): boolean {
  return call.current_device_state === "ringing" && (call.created_by !== userId || isBridgedCallRoom(call));
}

export function isJoinedToCallRoom(situation: JoinSituation): boolean {
  const { call, ownEndpoint, currentUserId, currentDeviceId, roomState, holdsRoom } = situation;
  // Whatever else the record says: nobody is heard before they answer.
  if (isIncomingCall(call, currentUserId)) return false;
  if (call.current_device_state === "joined") return true;
  if (ownEndpoint?.device_id === currentDeviceId && ownEndpoint.state === "joined") return true;
  if (call.current_device_state === "left" || isEndedCallStatus(call)) return false;
  if (call.join_token && ownEndpoint?.state !== "left") return true;
  return holdsRoom && roomState !== "idle" && roomState !== "failed";
}

/** Only some snapshots of a call bring the token, and a reconnection needs it all the same. */
export function carryJoinToken(carried: string, call: Call): string {
  if (call.join_token) return call.join_token;
  return isEndedCallStatus(call) || call.current_device_state === "left" ? "" : carried;
}

export function callUsesMediaRoom(call: Call): boolean {
  if (call.transport === "livekit" || call.transport === "livekit-sfu" || call.media_backend === "livekit") return true;
  return [call.join_token, call.room_name, call.room_id].some((value) => value?.trim());
}

/**
 * A server that calls its media server "localhost" means the machine that served the page. The desktop app's page
 * comes from no such machine, and passes none.
 */
export function normalizeMediaServerUrl(address: string, page: Pick<URL, "protocol" | "hostname"> | null): string {
  const trimmed = address.trim();
  const url = URL.parse(trimmed);
  if (!url || !page || !/^https?:$/.test(page.protocol)) return trimmed;
  if (url.hostname !== "127.0.0.1" && url.hostname !== "localhost") return trimmed;
  url.hostname = page.hostname;
  if (/^wss?:$/.test(url.protocol)) url.protocol = page.protocol === "https:" ? "wss:" : "ws:";
  return url.href;
}

export function shouldOfferJoinOnThisDevice(situation: {
  call: Call;
  currentUserId: string;
  currentDeviceId: string;
  joined: boolean;
}): boolean {
  const { call, currentUserId, currentDeviceId, joined } = situation;
  if (isEndedCallStatus(call)) return false;
  if (call.current_device_state === "can_join") return true;
  const devices = (call.endpoints ?? []).filter(
    ({ user_id, state }) => user_id === currentUserId && state === "joined",
  );
  return !joined && devices.length > 0 && devices.every(({ device_id }) => device_id !== currentDeviceId);
}
