/*
 * Watches the media library's log for closed sockets and passes the close code to the session
 * whose room name and participant both match.
 */
import { setLogExtension } from "livekit-client";
import { asRecord, isInteger } from "../../../../shared/untrusted.ts";
import { diagnosticsRooms } from "./diagnosticsRooms.ts";

let isInstalled = false;

/** The media library tells why its socket closed nowhere but in its log. */
export function installWebsocketCloseHook(): void {
  if (isInstalled) return;
  isInstalled = true;
  setLogExtension((_level, message, context) => {
    if (message !== "websocket closed") return;
    const { code, room: name, participant } = asRecord(context);
    // Anything outside the range of WebSocket close codes is ignored.
    if (!isInteger(code) || code < 1000 || code > 4999) return;
    for (const [room, session] of diagnosticsRooms)
      if (room.name && room.name === name && room.localParticipant.identity === participant) session.socketClosed(code);
  });
}
