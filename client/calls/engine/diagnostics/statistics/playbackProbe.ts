// Whether what is subscribed to really plays, track by track.
import { type RemoteTrackPublication, type Room, Track } from "livekit-client";
import { isCameraDemanded, policyAllowsSubscription } from "../../policy/roomPolicy.ts";
import { type Statistic, statsDelta, type StatsReading } from "./statsReading.ts";

/** A figure is undefined when the last two readings cannot be compared. */
export interface TrackPlayback {
  id: string;
  decoded?: boolean;
  bufferMs?: number;
}

export type PlaybackPicture = Record<"audio" | "video", readonly TrackPlayback[]>;

/** How far a counter of a remote track has risen since the reading before. */
export type TrackProgress = (publication: RemoteTrackPublication, field: string) => number | undefined;

const MAX_GAP_MS = 10_000;

/**
 * Feed it each reading once: the same reading given twice leaves a gap of 0, and every figure
 * becomes undefined.
 */
export function createPlaybackProbe(): (reading: StatsReading) => TrackProgress {
  let latest = new Map<unknown, { connection: string; statistic: Statistic }>();

  return (reading) => {
    // Held for this reading alone, so a progress function handed out earlier goes on comparing its
    // own two readings after newer ones have come.
    const previous = latest;
    const current: typeof latest = new Map();
    for (const { id: connection, stats } of reading)
      for (const statistic of stats.values())
        if (statistic.type === "inbound-rtp") current.set(statistic.trackIdentifier, { connection, statistic });
    latest = current;

    return ({ track }, field) => {
      const now = track && current.get(track.mediaStreamTrack.id);
      const before = track && previous.get(track.mediaStreamTrack.id);
      // Another connection or ssrc means that the counters began anew, so even a higher number
      // would be no rise. A track without an earlier statistic ends here too.
      if (!now || now.connection !== before?.connection || now.statistic.ssrc !== before.statistic.ssrc)
        return undefined;
      const gap = statsDelta(now.statistic, before.statistic, "timestamp");
      return gap && gap <= MAX_GAP_MS ? statsDelta(now.statistic, before.statistic, field) : undefined;
    };
  };
}

export function playbackPicture(room: Room, progress: TrackProgress): PlaybackPicture {
  return {
    audio: expectedTracks(room, Track.Source.Microphone, Track.Source.ScreenShareAudio).map((publication) => {
      // The names on the left must keep the order of the fields below.
      const [emitted, received, concealed, delay] = [
        "jitterBufferEmittedCount",
        "totalSamplesReceived",
        "concealedSamples",
        "jitterBufferDelay",
      ].map((field) => progress(publication, field));
      // The delay is left out on purpose: without it only the buffer figure is unknown, and
      // playing can still be judged.
      const isKnown = emitted !== undefined && received !== undefined && concealed !== undefined;
      // Sound counts as decoded only if some of it was real: 480 samples received and 480
      // concealed give false. The buffer is a mean per emitted sample, so 60 s over 500 samples
      // are 120 ms, and it is undefined when nothing was emitted.
      return {
        id: publication.trackSid,
        decoded: isKnown ? emitted > 0 && received > concealed : undefined,
        bufferMs: emitted && delay !== undefined ? (1000 * delay) / emitted : undefined,
      };
    }),
    video: expectedTracks(room, Track.Source.Camera).map((publication) => {
      const frames = progress(publication, "framesDecoded");
      return { id: publication.trackSid, decoded: frames === undefined ? undefined : frames > 0 };
    }),
  };
}

/** Undefined when there is a camera of which we cannot tell. */
export function countDecodedCameras(room: Room, progress: TrackProgress): number | undefined {
  // A camera with no track yet is left out here; otherwise it would make the whole count unknown.
  const cameras = expectedTracks(room, Track.Source.Camera).filter(({ track }) => track);
  const frames = cameras.map((publication) => progress(publication, "framesDecoded"));
  // Rises of 12, 0 and 3 frames count as 2 cameras, and no cameras at all count as 0.
  return frames.includes(undefined) ? undefined : frames.filter(Boolean).length;
}

function expectedTracks(room: Room, ...sources: Track.Source[]): RemoteTrackPublication[] {
  return [...room.remoteParticipants.values()].flatMap(({ identity, trackPublications }) =>
    [...trackPublications.values()].filter(({ source, isMuted }) => {
      if (isMuted || !sources.includes(source)) return false;
      // Only a camera has to be in demand; the other sources count as wanted, and the policy
      // decides on them.
      const wanted = source !== Track.Source.Camera || isCameraDemanded(room, identity);
      return policyAllowsSubscription(room, identity, source, wanted);
    }),
  );
}
