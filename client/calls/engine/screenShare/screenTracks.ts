import { type LocalTrack, type LocalVideoTrack, type Room, Track, type TrackPublishOptions } from "livekit-client";
import { isDesktop } from "../../../core/desktop/bridge.ts";
import type { StageParticipant } from "../participants/callEndpoints.ts";
import { mediaClient } from "../room/mediaClient.ts";
import { isCaptureCancelled } from "./screenShareRules.ts";

const STOP_TOPIC = "velmo.screen-share-lifecycle.v1";
const MAX_TRACK_ID_LENGTH = 128;
const MAX_TRACK_IDS = 16;

const PUBLISH_OPTIONS: TrackPublishOptions = {
  screenShareEncoding: { maxBitrate: 3_000_000, maxFramerate: 15 },
  degradationPreference: "balanced",
  simulcast: false,
};

export function offersDisplayCapture(): boolean {
  return typeof navigator.mediaDevices?.getDisplayMedia === "function";
}

/** The picture alone. On the desktop the host answers with its picker, or with the source that it was told to prepare. */
export async function captureScreen(room: Room): Promise<LocalVideoTrack> {
  const tracks = await requestScreenTracks(room);
  const video = tracks.find(({ kind }) => kind === Track.Kind.Video);
  for (const track of tracks) if (track !== video) track.stop();
  if (!video) throw new Error("No screen video track returned.");
  return video as LocalVideoTrack;
}

async function requestScreenTracks(room: Room): Promise<LocalTrack[]> {
  try {
    return await room.localParticipant.createScreenTracks({
      audio: false,
      video: true,
      contentHint: "text",
      resolution: { width: 1920, height: 1080, frameRate: 30 },
    });
  } catch (error) {
    if (isCaptureCancelled(error) || !isDesktop() || !offersDisplayCapture()) throw error;
    // Some systems refuse the constraints and still capture without them.
    const [capture] = (await navigator.mediaDevices.getDisplayMedia({ video: true, audio: false })).getVideoTracks();
    if (!capture) throw error;
    return [mediaClient.wrapVideoTrack(capture, Track.Source.ScreenShare)];
  }
}

/** While it is on, a publication that the room drops leaves its capture alive. */
export function keepLocalTracksOnUnpublish(room: Room | null, keep: boolean): void {
  if (room) room.options.stopLocalTrackOnUnpublish = !keep;
}

export async function publishScreenTrack(room: Room, track: LocalVideoTrack): Promise<void> {
  keepLocalTracksOnUnpublish(room, true);
  if (!isPublished(room, track)) await room.localParticipant.publishTrack(track, PUBLISH_OPTIONS);
}

/** Never fails: a room that cannot be told forgets the track when it reconnects. */
export async function unpublishScreenTrack(
  room: Room | null,
  track: LocalVideoTrack,
  endsCapture = true,
): Promise<void> {
  try {
    if (room && isPublished(room, track)) await room.localParticipant.unpublishTrack(track, endsCapture);
  } catch (error) {
    console.warn("[call] the screen was not unpublished", error);
  }
}

function isPublished(room: Room, track: LocalVideoTrack): boolean {
  return room.localParticipant.videoTrackPublications.values().some((publication) => publication.track === track);
}

export function findRemoteScreenSharer(
  room: Room | null,
  endpoints: readonly StageParticipant[],
): StageParticipant | undefined {
  return endpoints.find(({ livekit_identity }) => {
    const publication = room?.remoteParticipants.get(livekit_identity)?.getTrackPublication(Track.Source.ScreenShare);
    return publication?.isMuted === false;
  });
}

/** Lets the others drop the picture before the server tells them. Nothing depends on its arrival. */
export function publishScreenShareStopped(room: Room | null, ids: ReadonlySet<string>): void {
  const trackSids = [...ids].filter((id) => id && id.length <= MAX_TRACK_ID_LENGTH).slice(-MAX_TRACK_IDS);
  if (!room || trackSids.length === 0) return;
  const body = new TextEncoder().encode(JSON.stringify({ version: 1, kind: "stopped", trackSids }));
  room.localParticipant.publishData(body, { reliable: true, topic: STOP_TOPIC }).catch(() => {});
}
