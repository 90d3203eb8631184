import type { Participant, RemoteAudioTrack, Room, TrackPublication } from "livekit-client";
import type { RoomLayout } from "../../../shared/rooms/roomRecords.ts";
import { isLiveCameraPublication, isLiveScreenSharePublication } from "../../calls/engine/participants/videoTracks.ts";
import type { VideoTrack } from "../../calls/screens/panel/tiles/videoBinding.ts";

export interface RoomTile {
  id: string;
  name: string;
  /** Whose face and colour it has. */
  owner: string;
  isRoom: boolean;
  isSpeaking: boolean;
  isScreen: boolean;
  track: VideoTrack | null;
}

const ROOM_PREFIX = "velmo-room:";

export function isMeetingRoom({ identity }: Pick<Participant, "identity">): boolean {
  return identity.startsWith(ROOM_PREFIX);
}

/** This room first. */
export function presentParticipants({ localParticipant, remoteParticipants }: Room): Participant[] {
  return [localParticipant, ...remoteParticipants.values()].filter(({ identity }) => identity !== "");
}

/** Each camera, and right after it the screen that the same participant shows. */
export function listRoomTiles(participants: readonly Participant[], roomName: string | undefined): RoomTile[] {
  return participants.flatMap((participant) => {
    const { identity: id, isSpeaking } = participant;
    const owner = participant.isLocal ? roomName || "Переговорная" : participant.name || "Участник";
    const name = participant.isLocal ? `${owner} · здесь` : owner;
    const common = { owner, isRoom: isMeetingRoom(participant), isSpeaking };
    const publications = [...participant.videoTrackPublications.values()];
    const trackOf = (isWanted: (publication: TrackPublication) => boolean) =>
      (publications.find(isWanted)?.track as VideoTrack | undefined) ?? null;
    const tiles: RoomTile[] = [{ ...common, id, name, isScreen: false, track: trackOf(isLiveCameraPublication) }];
    const screen = trackOf(isLiveScreenSharePublication);
    if (screen) {
      tiles.push({ ...common, id: `${id}:screen`, name: `Экран · ${name}`, isScreen: true, track: screen });
    }
    return tiles;
  });
}

/** A pin outlives its tile: then whoever is most worth seeing stands alone. */
export function chooseRoomTiles(tiles: readonly RoomTile[], layout: RoomLayout, pinnedId: string): readonly RoomTile[] {
  if (layout !== "speaker" && !pinnedId) return tiles;
  const featured =
    tiles.find(({ id }) => id === pinnedId) ??
    tiles.find(({ isScreen }) => isScreen) ??
    tiles.find(({ isSpeaking }) => isSpeaking) ??
    tiles[0];
  return featured ? [featured] : [];
}

export function listSounds({ remoteParticipants }: Room): RemoteAudioTrack[] {
  return [...remoteParticipants.values()]
    .flatMap(({ audioTrackPublications }) => [...audioTrackPublications.values()])
    .flatMap(({ track, isMuted }) => (track && !isMuted ? [track as RemoteAudioTrack] : []));
}
