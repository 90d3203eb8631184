import { type Call, isEndedCallStatus } from "../../../../records/call.ts";
import type { CallRoomHandle } from "../../../engine/room/CallRoomHandle.ts";
import {
  callUsesMediaRoom,
  isConferenceRoom,
  isIncomingCall,
  shouldOfferJoinOnThisDevice,
} from "../../../engine/room/joinRules.ts";
import { isReconnectingAdvised } from "../../../engine/room/mediaErrorTexts.ts";

export interface CallSituation {
  call: Call;
  currentUserId: string;
  currentDeviceId: string;
  isPhoneLayout: boolean;
}

type RoomFacts = Pick<
  CallRoomHandle,
  | "joined"
  | "roomState"
  | "isInOtherTab"
  | "mediaError"
  | "isScreenSharing"
  | "screenShareParticipant"
  | "screenShareTrack"
>;

export type CallFlags = ReturnType<typeof callFlags>;

/** This device's phase of the call, and what follows from it for the screen. */
export function callFlags({ call, currentUserId, currentDeviceId, isPhoneLayout }: CallSituation, room: RoomFacts) {
  const { joined } = room;
  const ended = isEndedCallStatus(call);
  const conference = isConferenceRoom(call);
  const videoRoom = callUsesMediaRoom(call);
  const roomChrome = conference || videoRoom || call.kind === "video";
  const incoming = !ended && isIncomingCall(call, currentUserId);
  const joinHereOffered = shouldOfferJoinOnThisDevice({ call, currentUserId, currentDeviceId, joined });

  const ownDevices = (call.endpoints ?? []).filter(({ user_id }) => user_id === currentUserId);
  const ownEndpoint = ownDevices.find(({ device_id }) => device_id === currentDeviceId);
  const ownState = call.participants.find(({ user_id }) => user_id === currentUserId)?.state;
  const elsewhere = ownDevices.some((endpoint) => endpoint !== ownEndpoint && endpoint.state === "joined");
  const joinedHere = joined || call.current_device_state === "joined" || ownEndpoint?.state === "joined";
  const states = [call.current_device_state, ownEndpoint?.state, !joinHereOffered && ownState];
  const live = joined && !ended;

  return {
    ended,
    conference,
    videoRoom,
    roomChrome,
    incoming,
    joinHereOffered,
    joinedHere,
    live,
    inCall: !ended && !room.isInOtherTab && (joined || states.includes("joined") || states.includes("ringing")),
    otherDeviceCard:
      !conference && !joinedHere && call.status === "active" && joinHereOffered && (elsewhere || ownState === "joined"),
    reconnectOffered: joined && (room.roomState === "failed" || isReconnectingAdvised(room.mediaError)),
    // Those who declined or left hold no place.
    canInvite: live && !conference && presentUserIds(call).size < (call.max_participants ?? 0),
    interactiveTiles: live && videoRoom,
    screenShareHere: joined && videoRoom && !isPhoneLayout,
    autoHideChrome: roomChrome && (!isPhoneLayout || conference) && !incoming && live,
    remoteShare: room.screenShareParticipant !== null && !room.isScreenSharing,
    hasSharedScreen: room.screenShareParticipant !== null && room.screenShareTrack !== null,
  };
}

export function presentUserIds({ participants }: Call): Set<string> {
  const present = participants.filter(({ state }) => state === "joined" || state === "ringing");
  return new Set(present.map(({ user_id }) => user_id));
}
