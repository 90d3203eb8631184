// What the policy says of a room just now, for whoever subscribes or publishes in it.
import { type RemoteParticipant, type Room, Track, type TrackPublishOptions } from "livekit-client";
import { defaultMediaPolicy, maxCameraSubscriptions, type MediaPolicyState } from "./mediaPolicyRules.ts";

interface MediaPolicyEntry {
  state: MediaPolicyState;
  /** Whose cameras the view wants. When not all may come, the first ones win. */
  demand: ReadonlySet<string>;
  listeners: Set<(state: MediaPolicyState) => void>;
}

const entries = new WeakMap<Room, MediaPolicyEntry>();

function mediaPolicyEntry(room: Room): MediaPolicyEntry {
  const entry = entries.get(room) ?? { state: defaultMediaPolicy, demand: new Set(), listeners: new Set() };
  entries.set(room, entry);
  return entry;
}

export function mediaPolicyOf(room: Room): MediaPolicyState {
  return mediaPolicyEntry(room).state;
}

export function setMediaPolicy(room: Room, state: MediaPolicyState): void {
  const entry = mediaPolicyEntry(room);
  entry.state = state;
  for (const listener of entry.listeners) {
    try {
      listener(state);
    } catch (error) {
      console.warn("[call] a listener of the media policy failed", error);
    }
  }
}

/** The listener hears the current state at once. */
export function subscribeMediaPolicy(room: Room, listener: (state: MediaPolicyState) => void): () => void {
  const { listeners, state } = mediaPolicyEntry(room);
  listeners.add(listener);
  listener(state);
  return () => void listeners.delete(listener);
}

export function setCameraDemand(room: Room, identities: readonly string[]): void {
  mediaPolicyEntry(room).demand = new Set(identities);
}

export function isCameraDemanded(room: Room, identity: string): boolean {
  return mediaPolicyEntry(room).demand.has(identity);
}

export function policyAllowsSubscription(room: Room, identity: string, source: Track.Source, wanted: boolean): boolean {
  const { state, demand } = mediaPolicyEntry(room);
  if (!wanted || state.mode !== "enforce") return wanted;
  if (source === Track.Source.ScreenShare || source === Track.Source.ScreenShareAudio)
    return state.downlink !== "audio_only";
  if (source !== Track.Source.Camera) return true;

  const screenShareActive = room.remoteParticipants.values().some((other) => sends(other, Track.Source.ScreenShare));
  return demand
    .values()
    .filter((candidate) => sends(room.remoteParticipants.get(candidate), Track.Source.Camera))
    .take(maxCameraSubscriptions(state, screenShareActive))
    .some((allowed) => allowed === identity);
}

/** A backup codec would send the picture twice over a line that the policy is trying to spare. */
export function policyPublishOptions(room: Room, options: TrackPublishOptions): TrackPublishOptions {
  return mediaPolicyOf(room).mode === "enforce" ? { ...options, videoCodec: "vp8", backupCodec: false } : options;
}

export function cameraSubscriptionCounts(room: Room) {
  const { Camera } = Track.Source;
  const senders = [...room.remoteParticipants.values()].filter((participant) => sends(participant, Camera));
  const desired = senders.filter(({ identity }) => isCameraDemanded(room, identity));
  const cameras = senders.map((participant) => participant.getTrackPublication(Camera));
  return {
    desired_camera_count: desired.length,
    allowed_camera_count: desired.filter(({ identity }) => policyAllowsSubscription(room, identity, Camera, true))
      .length,
    subscribed_camera_count: cameras.filter((camera) => camera?.isSubscribed && camera.isEnabled).length,
  };
}

function sends(participant: RemoteParticipant | undefined, source: Track.Source): boolean {
  return participant?.getTrackPublication(source)?.isMuted === false;
}
