/*
 * Admits WebSocket connections to the realtime hub. An upgrade request is checked for its path,
 * then the gate's `open` flag, then its access token. `turnAway` refuses in plain HTTP, before any
 * handshake. A caller with a live session is attached to the hub together with the last event id
 * it names.
 */
import { STATUS_CODES, type IncomingMessage } from "node:http";
import type { Duplex } from "node:stream";
import { WebSocketServer } from "ws";
import { checkAccessToken } from "../accounts/sessions.ts";
import { requestAddress, routePath } from "../http/addresses.ts";
import type { Messenger } from "../messenger.ts";
import { SESSION_ENDED } from "./hub.ts";

export interface SocketGate {
  /** While false, new sockets are turned away. */
  open: boolean;
  upgrade(request: IncomingMessage, connection: Duplex, head: Buffer): void;
}

export function createSocketGate(messenger: Messenger): SocketGate {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: 4096 });
  messenger.closing.addEventListener("abort", () => sockets.clients.forEach((socket) => socket.terminate()));

  const gate: SocketGate = {
    open: true,
    upgrade(request, connection, head) {
      const address = requestAddress(request);
      if (!address || routePath(address) !== "/v1/realtime") return turnAway(connection, 404);
      if (!gate.open) return turnAway(connection, 503);
      const caller = checkAccessToken(messenger, address.searchParams.get("access_token") ?? "");
      // An expired token can be renewed, so it must not look like the end of the session.
      if (caller === "expired") return turnAway(connection, 401);
      sockets.handleUpgrade(request, connection, head, (socket) => {
        socket.on("error", () => socket.terminate());
        // The handshake is completed even for an ended session, because a close code such as 4001
        // can reach the client only over an established WebSocket.
        if (caller === "ended") return socket.close(SESSION_ENDED);
        const lastEventId = address.searchParams.get("last_event_id") ?? "";
        messenger.realtime.attach(socket, { userId: caller.user.id, sessionId: caller.sessionId }, lastEventId);
      });
    },
  };
  return gate;
}

function turnAway(connection: Duplex, status: number): void {
  // An "error" event without a listener would be thrown, so a client that resets the connection
  // during the refusal could stop the process.
  connection.on("error", () => connection.destroy());
  connection.end(`HTTP/1.1 ${status} ${STATUS_CODES[status]}\r\nConnection: close\r\n\r\n`, () => connection.destroy());
}
