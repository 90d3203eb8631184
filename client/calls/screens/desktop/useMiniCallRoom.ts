import type { Room } from "livekit-client";
import { useEffect, useState } from "react";
import type { CallPresence } from "../../../../shared/desktop/callPresence.ts";
import { normalizeMediaServerUrl } from "../../engine/room/joinRules.ts";
import { mediaClient } from "../../engine/room/mediaClient.ts";
import type { VideoTrack } from "../panel/tiles/videoBinding.ts";
import { followMiniSource, type MiniSource } from "./miniSubscriptions.ts";

/** The window's own connection to the media room. It only watches, and only while somebody can see it. */
export function useMiniCallRoom(presence: CallPresence | null, visible: boolean): Room | null {
  const [room, setRoom] = useState<Room | null>(null);
  const address = presence?.miniLiveKitUrl?.trim();
  const token = visible && presence?.joined ? presence.miniJoinToken?.trim() : "";

  useEffect(() => {
    if (!address || !token) return;
    const own = mediaClient.createRoom({ adaptiveStream: true });
    let isReplaced = false;
    own.connect(normalizeMediaServerUrl(address, null), token, { autoSubscribe: false }).then(
      () => isReplaced || setRoom(own),
      (error: unknown) => isReplaced || console.warn("Unable to connect desktop mini LiveKit room", error),
    );
    return () => {
      isReplaced = true;
      setRoom(null);
      void own.disconnect();
    };
  }, [address, token]);

  return room;
}

export function useMiniPreview(room: Room | null, source: MiniSource | null): VideoTrack | null {
  const [track, setTrack] = useState<VideoTrack | null>(null);
  const { sourceIdentity, tileKind } = source ?? {};

  useEffect(() => {
    if (!room) return;
    const stop = followMiniSource(room, sourceIdentity && tileKind ? { sourceIdentity, tileKind } : null, setTrack);
    return () => {
      stop();
      setTrack(null);
    };
  }, [room, sourceIdentity, tileKind]);

  return track;
}
