import type { CallRoomHandle } from "../../engine/room/CallRoomHandle.ts";
import { describeMediaError } from "../../engine/room/mediaErrorTexts.ts";

/** A minimised call has no header that tells of a lost connection, and its clock would run on as if all were well. */
export function compactFailureText({ mediaError, roomState }: CallRoomHandle): string {
  if (roomState === "reconnecting") return "Связь прервалась. Переподключаемся…";
  return describeMediaError(mediaError, roomState);
}
