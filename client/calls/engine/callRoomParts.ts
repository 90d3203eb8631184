/*
 * Builds the media parts of one call room on a shared host, hands the microphone to the two parts
 * that depend on it, and merges the fields that views draw from into one object.
 */
import { Camera } from "./camera/Camera.ts";
import { AudioDevices } from "./devices/AudioDevices.ts";
import { Diagnostics } from "./diagnostics/Diagnostics.ts";
import { Microphone } from "./microphone/Microphone.ts";
import { Participants } from "./participants/Participants.ts";
import { MediaPolicy } from "./policy/MediaPolicy.ts";
import type { CallRoomHandle, ConnectionFields } from "./room/CallRoomHandle.ts";
import type { EngineHost, EnginePart } from "./room/EnginePart.ts";
import { ScreenShare } from "./screenShare/ScreenShare.ts";

export interface CallRoomParts {
  /** In the order in which they are told of things. */
  all: EnginePart[];
  fields(): Omit<CallRoomHandle, keyof ConnectionFields>;
}

export function createCallRoomParts(host: EngineHost): CallRoomParts {
  const participants = new Participants(host);
  // Through the callback the policy can have subscriptions applied again without holding the
  // participants part itself.
  const policy = new MediaPolicy(host, () => participants.applySubscriptions());
  const microphone = new Microphone(host);
  const devices = new AudioDevices(host, microphone);
  const camera = new Camera(host, microphone);
  const screenShare = new ScreenShare(host);

  // The engine goes through this list from the front, so the policy syncs before the parts that
  // follow it.
  return {
    all: [policy, new Diagnostics(host), participants, microphone, devices, camera, screenShare],
    // Read anew at each call. Where two parts give the same key, the later spread wins.
    fields: () => ({
      ...participants.fields(),
      ...participants.presenter(screenShare.shownTrack),
      ...microphone.fields(),
      ...devices.fields(),
      ...camera.fields(),
      ...screenShare.fields(),
      ...policy.fields(),
    }),
  };
}
