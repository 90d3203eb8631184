import type { CallRoomHandle } from "../../engine/room/CallRoomHandle.ts";
import { describeMediaError } from "../../engine/room/mediaErrorTexts.ts";

/** A minimised call has no header that tells of a lost connection, and its clock would run on as if all were well. */
export function compactFailureText(room: CallRoomHandle): string {
  const { mediaError, roomState } = room;
  if (roomState === "reconnecting") return "Связь прервалась. Переподключаемся…";
  return describeMediaError(mediaError, roomState) || (speaksToNobody(room) ? "Сейчас вас никто не слышит." : "");
}

/** The one picture is the own screen, so no tile tells that the others are cut off. */
function speaksToNobody({ isScreenSharing, remoteParticipants: others, participantMedia }: CallRoomHandle): boolean {
  const isLost = (identity: string) => participantMedia[identity]?.connectionState === "lost";
  return isScreenSharing && others.length > 0 && others.every(({ livekit_identity }) => isLost(livekit_identity));
}
