/*
 * Decides at a loopback port who may enter a room, then hands each admitted socket to a separate
 * forwarder process, which answers the handshake and carries the media. Plain requests go through
 * `answer` and WebSocket upgrades through `upgrade`; both use the same credentials, removals and
 * door. The test controls change that door while the server runs, and it is read anew for each
 * request. Parts that are played without a page are remembered here, so that they can be sent to
 * the forwarder again.
 */
import { once } from "node:events";
import { createServer, type IncomingMessage, type Server, STATUS_CODES } from "node:http";
import type { AddressInfo, Socket } from "node:net";
import { json } from "node:stream/consumers";
import { isRecord } from "../../shared/untrusted.ts";
import { administers, entrantOf, Removals } from "./admission.ts";
import type { Entrant } from "./forwarder/Member.ts";
import type { PlayedPart } from "./forwarder/PlayedMember.ts";
import { ForwarderProcess } from "./ForwarderProcess.ts";
import { createMediaControls, type Door, type MediaControls } from "./mediaControls.ts";
import { type MediaCredentials, readMediaToken } from "./mediaTokens.ts";

/** A media server on loopback. It costs nothing until its address is asked for, and little until a page comes. */
export interface MediaServer {
  /** Listens from the first time that this is asked. */
  url(): Promise<string>;
  /** Who is in a room without a page, in place of those named before. */
  play(room: string, parts: PlayedPart[]): void;
  controls: MediaControls;
  close(): Promise<void>;
}

interface Reply {
  status: number;
  body?: object;
}

export const REMOVE_PARTICIPANT_PATH = "/twirp/livekit.RoomService/RemoveParticipant";

/** `place` holds the port that it listens on from one run to the next: pages remember the address for a minute. */
export function createMediaServer(credentials: MediaCredentials, place = { port: 0 }): MediaServer {
  const door: Door = { reachable: true };
  const played = new Map<string, PlayedPart[]>();
  const forwarder = new ForwarderProcess(() => played.forEach((parts, room) => sendParts(room, parts)));
  // The connections that this process still owns, and therefore has to destroy when it closes.
  const sockets = new Set<Socket>();
  const removals = new Removals();
  // Set by the first call of `url` and shared by later ones, so that simultaneous callers get one
  // listener.
  let listening: Promise<Server> | undefined;
  let closed = false;

  function sendParts(room: string, parts: PlayedPart[]): void {
    forwarder.run("play", room, parts).catch(unlessClosed);
  }

  // Once closing has begun, calls to the forwarder may well fail, and that is not worth reporting.
  function unlessClosed(error: unknown): void {
    if (!closed) console.error("The media server failed", error);
  }

  // The door's refusal goes before the token: with the ending "na" and status 503, "anna" gets 503
  // even with a good token. Undefined means that the entrant may come in.
  function refusalOf(entrant: Entrant | undefined): number | undefined {
    if (door.refusal && (entrant?.identity ?? "").endsWith(door.refusal.ending)) return door.refusal.status;
    return entrant ? undefined : 401;
  }

  async function answer(request: IncomingMessage): Promise<Reply> {
    const address = addressOf(request);
    switch (address.pathname) {
      case "/":
        // A page asks for this when it is about to call.
        forwarder.start();
        return { status: 200 };
      // A browser hides the status of a failed WebSocket handshake, so a page can learn here why
      // it was turned away.
      case "/rtc/validate":
        return { status: refusalOf(entrantOf(credentials, tokenOf(request), removals)) ?? 200 };
      case REMOVE_PARTICIPANT_PATH:
        // A body that is not JSON becomes undefined and is answered with 400, not treated as a
        // failure of the server.
        return removeParticipant(tokenOf(request), await json(request).catch(() => undefined));
      default:
        return { status: 404 };
    }
  }

  // The removal is recorded before the forwarder is asked, so earlier tokens are barred even when
  // the person was not there and the answer is 404.
  async function removeParticipant(token: string, body: unknown): Promise<Reply> {
    const { room, identity } = isRecord(body) ? body : {};
    if (typeof room !== "string" || typeof identity !== "string") return { status: 400, body: { code: "malformed" } };
    if (!administers(credentials, token, room)) return { status: 401, body: { code: "unauthenticated" } };
    // By the clock that dates the tokens: one that was handed out while this request travelled stays good.
    removals.add(room, identity, readMediaToken(credentials, token)?.iat ?? Date.now() / 1000);
    const wasThere = forwarder.isRunning && (await forwarder.run("remove", room, identity));
    return wasThere ? { status: 200, body: {} } : { status: 404, body: { code: "not_found" } };
  }

  async function upgrade(request: IncomingMessage, socket: Socket): Promise<void> {
    const { pathname, searchParams } = addressOf(request);
    // Node takes its own listeners off an upgraded socket. Without this one, a connection reset
    // during the wait below would be an uncaught error.
    socket.on("error", () => socket.destroy());
    if (!door.reachable) return void socket.destroy();
    // A page that asks for a single connection ("/rtc/v1") comes back for the usual two after this answer.
    if (pathname !== "/rtc") return refuse(socket, 404);
    // Passes at once unless joins are held. The token is read only afterwards, so an expiry or a
    // removal during the wait still counts.
    await door.opened;
    const entrant = entrantOf(credentials, tokenOf(request), removals);
    // The server may have closed, or the page may have left, while the door was held.
    if (closed || socket.destroyed) return;
    const refusal = refusalOf(entrant);
    if (refusal || !entrant) return refuse(socket, refusal ?? 401);
    const autoSubscribe = searchParams.get("auto_subscribe") !== "0";
    const resumes = searchParams.get("reconnect") === "1";
    // From here on the socket belongs to the forwarder, and `close` must no longer destroy it.
    sockets.delete(socket);
    forwarder.admit({ entrant, autoSubscribe, resumes, headers: request.headers }, socket);
  }

  async function listen(): Promise<Server> {
    const http = createServer((request, response) => {
      if (!door.reachable) return void request.socket.destroy();
      answer(request)
        .then(({ status, body }) => {
          response.writeHead(status, { "Access-Control-Allow-Origin": "*", "Content-Type": "application/json" });
          // Without a body the status text is sent as a JSON string, such as "Not Found" for 404.
          response.end(JSON.stringify(body ?? STATUS_CODES[status]));
        })
        .catch((error: unknown) => {
          unlessClosed(error);
          response.destroy();
        });
    });
    http.on("connection", (socket) => sockets.add(socket.on("close", () => sockets.delete(socket))));
    http.on("upgrade", (request: IncomingMessage) => void upgrade(request, request.socket).catch(unlessClosed));
    // `once` rejects on "error", so a port that is already taken leads to the second attempt with
    // port 0, where the system picks a free one. The port actually obtained is then kept in
    // `place`.
    const listenOn = (port: number) => once(http.listen(port, "127.0.0.1"), "listening");
    await listenOn(place.port).catch(() => listenOn(0));
    place.port = (http.address() as AddressInfo).port;
    return http;
  }

  return {
    async url() {
      if (closed) throw new Error("The media server is closed");
      await (listening ??= listen());
      return `ws://127.0.0.1:${place.port}`;
    },
    play(room, parts) {
      // An empty list forgets the room. It is still sent on if parts were known, so that the
      // forwarder takes them out; otherwise there is nothing to change.
      if (parts.length > 0) played.set(room, parts);
      else if (!played.delete(room)) return;
      if (forwarder.isRunning) sendParts(room, parts);
    },
    controls: createMediaControls(door, forwarder),
    // `closed` is set first, so that an upgrade still under way admits nobody. Closing the HTTP
    // server does not end upgraded connections, so the remaining sockets are destroyed one by one.
    async close() {
      closed = true;
      (await listening)?.close();
      for (const socket of sockets) socket.destroy();
      await forwarder.stop();
    },
  };
}

function addressOf(request: IncomingMessage): URL {
  return new URL(request.url ?? "/", "http://127.0.0.1");
}

/**
 * Browsers cannot set headers on a WebSocket, so a page puts its token in the address. A bearer
 * header wins if both are there.
 */
function tokenOf(request: IncomingMessage): string {
  const bearer = /^Bearer (.+)$/.exec(request.headers.authorization ?? "")?.[1];
  return bearer ?? addressOf(request).searchParams.get("access_token") ?? "";
}

/**
 * No response object exists for an upgrade, so the status line is written to the socket by hand.
 */
function refuse(socket: Socket, status: number): void {
  socket.end(`HTTP/1.1 ${status} ${STATUS_CODES[status]}\r\nConnection: close\r\n\r\n`);
}
