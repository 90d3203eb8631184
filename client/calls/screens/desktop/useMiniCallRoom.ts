import { type Room, RoomEvent } from "livekit-client";
import { useEffect, useState } from "react";
import type { CallPresence } from "../../../../shared/desktop/callPresence.ts";
import { normalizeMediaServerUrl } from "../../engine/room/joinRules.ts";
import { mediaClient } from "../../engine/room/mediaClient.ts";
import { after } from "../../engine/room/Reaction.ts";
import type { VideoTrack } from "../panel/tiles/videoBinding.ts";
import { followMiniSource, type MiniSource } from "./miniSubscriptions.ts";

const RETRY_MS = 2000;

/** The window's own connection to the media room. It only watches, and only while somebody can see it. */
export function useMiniCallRoom(presence: CallPresence | null, visible: boolean): Room | null {
  const [room, setRoom] = useState<Room | null>(null);
  const address = presence?.miniLiveKitUrl?.trim();
  const token = visible && presence?.joined ? presence.miniJoinToken?.trim() : "";

  useEffect(() => {
    if (!address || !token) return;
    const watching = new AbortController();
    void watchRoom(normalizeMediaServerUrl(address, null), token, watching.signal, setRoom);
    return () => {
      watching.abort();
      setRoom(null);
    };
  }, [address, token]);

  return room;
}

/** Nobody can press "again" here, so a connection that fails or ends is followed by the next one. */
async function watchRoom(address: string, token: string, signal: AbortSignal, show: (room: Room | null) => void) {
  const room = mediaClient.createRoom({ adaptiveStream: true });
  const leave = () => void room.disconnect();
  signal.addEventListener("abort", leave);
  try {
    await room.connect(address, token, { autoSubscribe: false });
    if (signal.aborted) return;
    show(room);
    await new Promise((resolve) => room.once(RoomEvent.Disconnected, resolve));
  } catch (error) {
    if (!signal.aborted) console.warn("Unable to connect desktop mini LiveKit room", error);
  }
  if (signal.aborted) return;
  signal.removeEventListener("abort", leave);
  show(null);
  after(RETRY_MS, signal, () => watchRoom(address, token, signal, show));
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
