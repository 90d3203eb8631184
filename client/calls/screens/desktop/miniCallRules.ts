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

/** The window has room for one picture. One's own screen would show this very window. */
export function pickFeaturedTile(presence: CallPresence | null): FeaturedTile | null {
  if (!presence || presence.incoming) return null;
  const tiles = presence.participantTiles ?? [];
  const sharer = tiles.find((tile) => tile.screenSharing && !tile.isSelf);
  if (sharer) {
    const { id } = sharer;
    return { ...sharer, id: `screen-share:${id}`, tileKind: "screen-share", sourceIdentity: id, hasVideo: true };
  }
  const tile = tiles.find((one) => one.featured);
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
