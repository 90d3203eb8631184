import type { Call, CallParticipant } from "../../../../records/call.ts";
import { listCallEndpoints, type StageParticipant } from "../../../engine/participants/callEndpoints.ts";
import type { ParticipantMediaMap, ParticipantMediaState } from "../../../engine/participants/ParticipantMediaState.ts";
import { isConferenceRoom } from "../../../engine/room/joinRules.ts";

export interface RosterSources {
  call: Call;
  currentUserId: string;
  ownIdentity: string;
  /** This device is in the call, or is being asked in. */
  showsSelf: boolean;
  /** The call rings here. */
  incoming: boolean;
  /** Without a media room of its own, this device knows of the others only what the record says. */
  connecting: boolean;
  participantMedia: ParticipantMediaMap;
  connectedParticipantIds: readonly string[];
}

/** Who is on the stage; the own entry comes first. */
export function stageRoster(sources: RosterSources): StageParticipant[] {
  const { call, ownIdentity, participantMedia } = sources;
  const listed = listCallEndpoints(call);
  const isDirect = !isConferenceRoom(call);
  const isRinging = call.status === "ringing" || sources.incoming;
  const connected = new Set([ownIdentity, ...sources.connectedParticipantIds]);

  function isThere({ kind, livekit_identity: identity }: StageParticipant): boolean {
    if (isRinging || sources.connecting || kind === "room" || connected.has(identity)) return true;
    const state = participantMedia[identity]?.connectionState;
    // Whoever has just answered a call is on the way into its room, and must not vanish for that long.
    return state === "connected" || state === "connecting" || (isDirect && state !== "ended");
  }

  const entries = [
    ...listed.filter(({ state }) => state === "joined" || state === "ringing"),
    ...unmodeledMediaParticipants(listed, participantMedia, ownIdentity),
  ].filter(isThere);
  // In a conference "ringing" means somebody who asks to be let in.
  if (isRinging || isDirect) entries.push(...peopleBeingCalled(sources, entries));
  const own = entries.filter(({ livekit_identity }) => livekit_identity === ownIdentity && sources.showsSelf);
  // A compact window only watches, on behalf of someone who has a tile already.
  const others = entries.filter(
    ({ livekit_identity: id }) => id && id !== ownIdentity && !id.endsWith(":desktop-mini"),
  );
  return [...own, ...others];
}

/** Whoever has not answered yet has no device in the call. */
function peopleBeingCalled(sources: RosterSources, entries: readonly StageParticipant[]): StageParticipant[] {
  const isWaitedFor = ({ state, user_id }: CallParticipant) =>
    state === "ringing" && !entries.some((entry) => entry.user_id === user_id);
  return sources.call.participants.filter(isWaitedFor).map((person) => ({
    ...person,
    kind: "human",
    device_id: "",
    microphone_muted: false,
    livekit_identity: person.user_id === sources.currentUserId ? sources.ownIdentity : `${person.user_id}:`,
  }));
}

/** Those who are in the media room before the call's record lists them. */
function unmodeledMediaParticipants(listed: StageParticipant[], media: ParticipantMediaMap, ownIdentity: string) {
  const known = new Set([ownIdentity, ...listed.map(({ livekit_identity }) => livekit_identity)]);
  return Object.entries(media).flatMap(([identity, state]): StageParticipant | [] => {
    if (known.has(identity) || !showsLife(state)) return [];
    const common = { livekit_identity: identity, state: "joined" } as const;
    const [first = identity, second = identity] = identity.split(":");
    return first === "velmo-room"
      ? { ...common, kind: "room", user_id: "", device_id: "", room_id: second, room_state: "joined" }
      : { ...common, kind: "human", user_id: first, device_id: second, display_name: identity };
  });
}

function showsLife(state: ParticipantMediaState): boolean {
  if (state.connectionState === "ended" || state.connectionState === "idle") return false;
  const { hasVideo, cameraPublished, hasAudio, hasScreenShare, connectionState } = state;
  return hasVideo || cameraPublished || hasAudio || hasScreenShare || connectionState === "connecting";
}
