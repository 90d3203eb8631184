import type { Call } from "../../../../records/call.ts";
import type { RoomConnectionState } from "../../../engine/room/CallRoomHandle.ts";

const ROOM_STATE_SUFFIXES: Record<RoomConnectionState, string> = {
  connected: "",
  connecting: " · подключаемся к комнате",
  reconnecting: " · переподключаемся",
  failed: " · ошибка комнаты",
  idle: " · ожидание комнаты",
};

export function panelTitle({ kind, status }: Call): string {
  if (kind === "video") return status === "ringing" ? "Видеозвонок" : "Видеоразговор";
  return status === "ringing" ? "Аудиозвонок" : "Аудиоразговор";
}

export function panelSubtitle(
  { status }: Call,
  incoming: boolean,
  headcount: string,
  room: RoomConnectionState,
): string {
  // Also when the others are talking already: for this person it still rings.
  if (incoming) return "Входящий звонок";
  if (status === "ringing") return "Идёт вызов…";
  return status === "active" ? headcount + ROOM_STATE_SUFFIXES[room] : "Звонок завершён";
}
