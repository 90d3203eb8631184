import { RoomEvent, Track, type RemoteTrackPublication, type Room } from "livekit-client";
import type { VideoTrack } from "../panel/tiles/videoBinding.ts";
import type { FeaturedTile, MiniTileKind } from "./miniCallRules.ts";

export type MiniSource = Pick<FeaturedTile, "sourceIdentity" | "tileKind">;

const ROOM_CHANGES = [
  RoomEvent.Reconnected,
  RoomEvent.Disconnected,
  RoomEvent.ParticipantConnected,
  RoomEvent.ParticipantDisconnected,
  RoomEvent.TrackPublished,
  RoomEvent.TrackUnpublished,
  RoomEvent.TrackSubscribed,
  RoomEvent.TrackUnsubscribed,
  RoomEvent.TrackMuted,
  RoomEvent.TrackUnmuted,
] as const;

/** A publication may come after the tile that names it, and just after a reconnection it comes without an event. */
const LATER_LOOKS_MS = [250, 900, 2500];

/** Receives the picture of that one source, and tells of its track, until the returned function is called. */
export function followMiniSource(room: Room, source: MiniSource | null, onTrack: (track: VideoTrack | null) => void) {
  let timers: ReturnType<typeof setTimeout>[] = [];

  function look() {
    applyMiniSubscriptions(room, source);
    onTrack(source && findParticipantVideoTrack(room, source));
  }

  function lookAgainLater() {
    timers.forEach(clearTimeout);
    timers = LATER_LOOKS_MS.map((delay) => setTimeout(look, delay));
  }

  for (const change of ROOM_CHANGES) room.on(change, look);
  room.on(RoomEvent.Reconnected, lookAgainLater);
  look();
  lookAgainLater();
  return () => {
    for (const change of ROOM_CHANGES) room.off(change, look);
    room.off(RoomEvent.Reconnected, lookAgainLater);
    timers.forEach(clearTimeout);
  };
}

/** Sound is never asked for: the main window plays it. */
function applyMiniSubscriptions(room: Room, source: MiniSource | null): void {
  for (const { identity, trackPublications } of room.remoteParticipants.values()) {
    for (const publication of trackPublications.values()) {
      if (publication.kind !== Track.Kind.Video) continue;
      const isWanted = identity === source?.sourceIdentity && publicationMatchesSource(publication, source.tileKind);
      // One that is asked for and has not arrived yet must be called off too.
      if (publication.isDesired !== isWanted) publication.setSubscribed(isWanted);
    }
  }
}

function findParticipantVideoTrack(room: Room, { sourceIdentity, tileKind }: MiniSource): VideoTrack | null {
  const publications = [...(room.remoteParticipants.get(sourceIdentity)?.trackPublications.values() ?? [])];
  const shown = publications.find((one) => publicationMatchesSource(one, tileKind) && one.track && !one.isMuted);
  return shown?.videoTrack ?? null;
}

function publicationMatchesSource({ kind, source }: RemoteTrackPublication, tileKind: MiniTileKind): boolean {
  return kind === Track.Kind.Video && (source === Track.Source.ScreenShare) === (tileKind === "screen-share");
}
