import { type Room, RoomEvent } from "livekit-client";
import { useEffect, useEffectEvent } from "react";
import { useApp } from "../../../runtime/context.ts";
import { RoomRun } from "../../engine/room/RoomRun.ts";
import { hearRoom } from "../screen/annotationMessages.ts";
import { holdSheet, WHITEBOARD_PREVIEW_TOPIC } from "./sharedSheets.ts";
import type { WhiteboardSheetSession } from "./WhiteboardSheetSession.ts";

interface WhiteboardSheetProps {
  /** Of the running meeting. */
  sessionId: string;
  room: Room | null;
  /** By identity in the media room. */
  usersByIdentity: ReadonlyMap<string, string>;
  /** The same function for as long as the view stands. */
  onSession: (session: WhiteboardSheetSession | null) => void;
}

/** Keeps the drawing sheet of a meeting current for as long as the meeting is on this screen. */
export function WhiteboardSheet({ sessionId, room, usersByIdentity, onSession }: WhiteboardSheetProps) {
  const app = useApp();
  const userOf = useEffectEvent((identity: string) => usersByIdentity.get(identity));
  useEffect(() => {
    const { session, release } = holdSheet(app, sessionId, room);
    const run = room && new RoomRun(room);
    run?.on(RoomEvent.Reconnected, () => session.retry());
    if (run)
      hearRoom(run, WHITEBOARD_PREVIEW_TOPIC, (sender, message) => {
        const userId = userOf(sender);
        if (userId) session.receivePreview(userId, message);
      });
    onSession(session);
    return () => {
      run?.end();
      release();
      onSession(null);
    };
  }, [app, sessionId, room, onSession]);
  return null;
}
