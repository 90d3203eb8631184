import type { RemoteVideoTrack } from "livekit-client";
import type { MiniParticipantTile } from "../../../../../shared/desktop/callPresence.ts";

/** What a tile shows. Flat, so that a tile is redrawn only when one of its own values changes. */
export interface TileFacts {
  identity: string;
  label: string;
  /** The name that gives initials and colour: the same on each of a person's devices. */
  personName: string;
  avatarUrl: string;
  statusLine: string;
  isSelf: boolean;
  isRoom: boolean;
  /** Not there yet. */
  isBeingCalled?: boolean;
  microphoneMuted: boolean;
  speaking: boolean;
  sharing: boolean;
  /** There is a picture to show here. */
  hasVideo: boolean;
  /** The camera is on, whether its picture reaches us or not. */
  cameraOn: boolean;
  videoTrack: RemoteVideoTrack | null;
}

const MOST_MINI_TILES = 49;

export function buildMiniParticipantTiles(tiles: readonly TileFacts[]): MiniParticipantTile[] {
  return tiles.slice(0, MOST_MINI_TILES).map((tile) => ({
    id: tile.identity,
    label: tile.label,
    avatarUrl: tile.avatarUrl,
    microphoneMuted: tile.microphoneMuted,
    activeSpeaker: tile.speaking,
    hasVideo: tile.cameraOn,
    screenSharing: tile.sharing,
    isSelf: tile.isSelf,
  }));
}

/** Whom to show where there is room for one. */
export function pickFeaturedParticipant(tiles: readonly TileFacts[]): TileFacts | undefined {
  const others = tiles.filter(({ isSelf }) => !isSelf);
  return others.find(({ speaking }) => speaking) ?? others[0] ?? tiles[0];
}
