import { type LocalVideoTrack, type Room, Track, type TrackPublication } from "livekit-client";

export function isLiveVideoTrack(track: Track | null | undefined): boolean {
  return track?.kind === Track.Kind.Video && track.mediaStreamTrack?.readyState !== "ended";
}

export function isCameraVideoPublication({ kind, source, isMuted }: TrackPublication): boolean {
  return kind === Track.Kind.Video && source !== Track.Source.ScreenShare && !isMuted;
}

export function isLiveCameraPublication(publication: TrackPublication): boolean {
  return isCameraVideoPublication(publication) && isLiveVideoTrack(publication.track);
}

export function isLiveScreenSharePublication({ source, isMuted, track }: TrackPublication): boolean {
  return source === Track.Source.ScreenShare && !isMuted && isLiveVideoTrack(track);
}

export function localCameraTrack(room: Room | null): LocalVideoTrack | null {
  return localVideoTrack(room, isLiveCameraPublication);
}

export function localScreenShareTrack(room: Room | null): LocalVideoTrack | null {
  return localVideoTrack(room, isLiveScreenSharePublication);
}

function localVideoTrack(room: Room | null, isWanted: (publication: TrackPublication) => boolean) {
  return room?.localParticipant.videoTrackPublications.values().find(isWanted)?.videoTrack ?? null;
}
