import type { CallPresence, MiniParticipantTile } from "../../../../shared/desktop/callPresence.ts";

export type MiniTileKind = "camera" | "screen-share";

export interface FeaturedTile extends MiniParticipantTile {
  tileKind: MiniTileKind;
  /** Whose track is shown. */
  sourceIdentity: string;
}

export function callStatusText(presence: CallPresence | null): string {
  if (!presence) return "Нет активного звонка";
  const isVideo = presence.kind === "video";
  if (presence.incoming) return isVideo ? "Входящий видеозвонок" : "Входящий аудиозвонок";
  return presence.subtitle || (isVideo ? "Видеоразговор" : "Аудиозвонок");
}

/** The window has room for one picture, and a shared screen comes before any face. */
export function pickFeaturedTile(presence: CallPresence | null): FeaturedTile | null {
  if (!presence || presence.incoming) return null;
  const everyone = presence.participantTiles ?? [];
  // One's own face would push out the other side with every word, and one's own screen would show this very window.
  const others = everyone.filter((tile) => !tile.isSelf);
  const tiles = others.length > 0 ? others : everyone;
  const sharer = tiles.find((tile) => tile.screenSharing);
  if (sharer) {
    const { id } = sharer;
    return { ...sharer, id: `screen-share:${id}`, tileKind: "screen-share", sourceIdentity: id, hasVideo: true };
  }
  const liveliest = tiles.find((tile) => tile.activeSpeaker) ?? tiles.find((tile) => tile.hasVideo);
  const tile = (!presence.screenShareFullscreen && liveliest) || tiles[0];
  return tile ? { ...tile, tileKind: "camera", sourceIdentity: tile.id } : null;
}

/** A change that is under way is shown as done. */
export function miniControlsState(presence: CallPresence | null) {
  const share = presence?.screenShareLifecycleState;
  const isRecovering = share === "recovering_publication" || share === "recovering_capture";
  return {
    isMuted: Boolean(presence?.microphonePending ? presence.microphonePendingTargetMuted : presence?.microphoneMuted),
    isCameraOn: Boolean(presence?.cameraPending ? presence.cameraPendingTargetEnabled : presence?.cameraEnabled),
    isSharing: isRecovering || Boolean(presence?.screenSharing),
    isRecovering,
    isResumable: share === "needs_user_action" || share === "failed",
  };
}
