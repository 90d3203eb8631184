import { type Room, Track } from "livekit-client";

/** A screen capture that is spared can be shown again in the next room without asking the user. */
export function tearDownCallRoom(room: Room, stopScreenShare = true): void {
  room.removeAllListeners();
  stopLocalRoomTracks(room, stopScreenShare);
  for (const participant of room.remoteParticipants.values())
    for (const { track } of participant.trackPublications.values()) track?.detach();
  room.disconnect(stopScreenShare).catch((error: unknown) => console.warn("[call] disconnecting failed", error));
}

export function stopLocalRoomTracks(room: Room, stopScreenShare = true): void {
  for (const { track, source } of room.localParticipant.trackPublications.values()) {
    const isScreen = source === Track.Source.ScreenShare || source === Track.Source.ScreenShareAudio;
    if (!track || (isScreen && !stopScreenShare)) continue;
    track.mediaStreamTrack.enabled = false;
    track.stop();
  }
}
