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

/** Those of whom the compact window may show one. */
export function buildMiniParticipantTiles(tiles: readonly TileFacts[], featured?: TileFacts): MiniParticipantTile[] {
  const shown = tiles.filter((tile) => tile.sharing || tile === featured);
  return shown.map((tile) => ({
    id: tile.identity,
    label: tile.label,
    avatarUrl: tile.avatarUrl,
    microphoneMuted: tile.microphoneMuted,
    activeSpeaker: tile.speaking,
    hasVideo: tile.cameraOn,
    screenSharing: tile.sharing,
    isSelf: tile.isSelf,
    featured: tile === featured,
  }));
}

/** Whom to show where there is room for one. Whoever spoke last stays until somebody else speaks alone. */
export function pickFeaturedParticipant(tiles: readonly TileFacts[], lastSpeaker: string): TileFacts | undefined {
  const others = tiles.filter(({ isSelf }) => !isSelf);
  const last = others.find(({ identity }) => identity === lastSpeaker);
  if (last?.speaking) return last;
  return (
    others.find(({ speaking }) => speaking) ?? last ?? others.find(({ cameraOn }) => cameraOn) ?? others[0] ?? tiles[0]
  );
}
