import {
  type LocalTrack,
  ConnectionState,
  type RemoteTrackPublication,
  type Room,
  RoomEvent,
  Track,
  VideoQuality,
} from "livekit-client";
import type { DiagnosticsPolicy } from "../diagnostics/diagnosticsPolicy.ts";
import type { RecordEvent } from "../diagnostics/diagnosticsRecords.ts";
import type { MediaStatsSample } from "../diagnostics/statistics/mediaSamples.ts";
import { isMediaCut } from "../room/roomState.ts";
import { createMediaPolicyController } from "./mediaPolicyController.ts";
import { capTrackConstraints, defaultMediaPolicy, type MediaPolicyLevel, videoCapOf } from "./mediaPolicyRules.ts";
import { resizeCapture } from "./resizeCapture.ts";
import { mediaPolicyOf, setMediaPolicy } from "./roomPolicy.ts";

export interface MediaPolicyInput {
  config: DiagnosticsPolicy | undefined;
  samples: readonly MediaStatsSample[];
  at: number;
}

export interface MediaPolicyApplier {
  update(input: MediaPolicyInput): void;
  finish(): void;
}

const TRACK_EVENTS = [
  RoomEvent.LocalTrackPublished,
  RoomEvent.TrackUnmuted,
  RoomEvent.TrackSubscribed,
  RoomEvent.Reconnecting,
  RoomEvent.Reconnected,
] as const;
const GOVERNED_SOURCES = [Track.Source.Camera, Track.Source.ScreenShare, Track.Source.ScreenShareAudio];

// Kept by track and not by room: a shared screen outlives its room, and the next must know what to give back.
const pausedTracks = new WeakSet<LocalTrack>();
const cappedCaptures = new WeakMap<MediaStreamTrack, { saved: MediaTrackConstraints; level?: MediaPolicyLevel }>();
const savedQualities = new WeakMap<RemoteTrackPublication, VideoQuality>();

/** Carries the levels out on a room's tracks. Which remote tracks come at all is `policyAllowsSubscription`'s affair. */
export function createMediaPolicyApplier(room: Room, record: RecordEvent): MediaPolicyApplier {
  const step = createMediaPolicyController();
  let isFinished = false;
  let isApplying = false;
  let isStale = false;

  async function apply(): Promise<void> {
    isStale = true;
    if (isApplying) return;
    isApplying = true;
    while (isStale && !isFinished) {
      isStale = false;
      const state = mediaPolicyOf(room);
      const { uplink, downlink } = state.mode === "enforce" ? state : defaultMediaPolicy;
      // Everything is about to be published anew, with layers that fit the size and the state that it then has.
      const sending = room.state === ConnectionState.Reconnecting ? "normal" : uplink;
      for (const { track, source } of room.localParticipant.trackPublications.values())
        if (track && GOVERNED_SOURCES.includes(source)) await attempt(() => limitSending(track, source, sending));
      for (const { videoTrackPublications } of room.remoteParticipants.values())
        for (const publication of videoTrackPublications.values())
          if (publication.isSubscribed) await attempt(() => limitReceiving(publication, downlink));
    }
    isApplying = false;
  }

  /** A track that will not be limited holds up no other, and is tried again with the next sample. */
  async function attempt(limit: () => unknown): Promise<void> {
    try {
      if (!isFinished) await limit();
    } catch (error) {
      console.debug("[call] a track did not follow the media policy", error);
    }
  }

  for (const event of TRACK_EVENTS) room.on(event, apply);

  return {
    update({ config, samples, at }) {
      if (isFinished) return;
      // A line that is cut is not a thin one.
      const state = step(config?.mode ?? "off", isMediaCut(room) ? [] : samples, at);
      if (state !== mediaPolicyOf(room)) {
        const { mode, uplink, downlink } = state;
        record({ event_type: "policy_changed", policy_mode: mode, uplink_level: uplink, downlink_level: downlink });
        setMediaPolicy(room, state);
      }
      void apply();
    },
    finish() {
      isFinished = true;
      for (const event of TRACK_EVENTS) room.off(event, apply);
      setMediaPolicy(room, defaultMediaPolicy);
    },
  };
}

async function limitSending(track: LocalTrack, source: Track.Source, level: MediaPolicyLevel): Promise<void> {
  if (track.isMuted) return;
  if (level === "audio_only") {
    if (track.isUpstreamPaused) return;
    pausedTracks.add(track);
    return track.pauseUpstream();
  }
  if (pausedTracks.has(track)) {
    await track.resumeUpstream();
    pausedTracks.delete(track);
  }

  // The source, not what an effect makes of it: that has no size of its own to go back to, and would stay small.
  const capture = track.mediaStream?.getVideoTracks()[0] ?? track.mediaStreamTrack;
  const capped = cappedCaptures.get(capture);
  if (track.kind !== Track.Kind.Video || capture.readyState === "ended" || capped?.level === level) return;
  if (level === "normal") {
    if (capped) await resizeCapture(track, capture, capped.saved);
    cappedCaptures.delete(capture);
    return;
  }
  const saved = capped?.saved ?? capture.getConstraints();
  cappedCaptures.set(capture, { saved });
  const cap = videoCapOf(level, source === Track.Source.ScreenShare);
  await resizeCapture(track, capture, capTrackConstraints(saved, cap));
  cappedCaptures.set(capture, { saved, level });
}

/** The library tells the server only what differs from its last request. */
function limitReceiving(publication: RemoteTrackPublication, level: MediaPolicyLevel): void {
  const saved = savedQualities.get(publication);
  if (level === "normal" && saved !== undefined) {
    publication.setVideoQuality(saved);
    publication.setVideoFPS(0);
    savedQualities.delete(publication);
  } else if (level === "reduced" || level === "minimal") {
    savedQualities.set(publication, saved ?? publication.videoQuality ?? VideoQuality.HIGH);
    const { width, height, frameRate } = videoCapOf(level, publication.source === Track.Source.ScreenShare);
    publication.setVideoDimensions({ width, height });
    publication.setVideoFPS(frameRate);
  }
}
