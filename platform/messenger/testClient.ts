/*
 * Gives tests a running server and the means to talk to it over HTTP and WebSocket. testServer
 * starts it, caller and callerAs send requests with a token, and listen collects the realtime
 * frames of one session.
 */
import { once } from "node:events";
import { expect, onTestFinished } from "vitest";
import { WebSocket } from "ws";
import type { JsonRecord } from "../../client/records/json.ts";
import { startMessengerServer, type MessengerServer, type MessengerServerOptions } from "./server.ts";

// For tests of the server itself: they talk to it over the wire, without the messenger's client.

export interface Frame {
  type: string;
  event_id: string;
  replayed?: boolean;
  payload: JsonRecord;
}

/** Closes when the test ends. */
export async function testServer(options?: MessengerServerOptions): Promise<MessengerServer> {
  // Made-up people stay silent unless a test asks for answers, since the options come after this
  // default and override it.
  const server = await startMessengerServer({ answers: false, ...options });
  onTestFinished(() => server.close());
  return server;
}

/** `call("POST /v1/…", body)` gives the answer's JSON; its HTTP status is added as `http`. */
export function caller(server: MessengerServer, token = "") {
  return async <Answer = JsonRecord>(route: string, body?: object): Promise<Answer & { http: number }> => {
    const [method, path] = route.split(" ");
    const response = await fetch(`${server.origin}/api${path}`, {
      method,
      headers: { Authorization: `Bearer ${token}` },
      body: body instanceof FormData ? body : JSON.stringify(body),
    });
    // The status is put in last, so it wins over a field `http` in the answer. The body has to be
    // JSON, or the call rejects.
    return { ...(await response.json()), http: response.status };
  };
}

export function callerAs(server: MessengerServer, person: { id: string }) {
  return caller(server, server.mintSession(person.id).accessToken);
}

export async function listen(server: MessengerServer, token: string, lastEventId = "") {
  const query = new URLSearchParams({ access_token: token, last_event_id: lastEventId });
  const socket = new WebSocket(`ws://localhost:${server.port}/api/v1/realtime?${query}`);
  // Collecting starts before the socket opens, so early frames are not lost.
  const frames: Frame[] = [];
  socket.on("message", (data) => frames.push(JSON.parse(String(data))));
  const closeCode = new Promise<number>((resolve) => socket.on("close", resolve));
  await once(socket, "open");
  return {
    frames,
    closeCode,
    // Frames that came before the call count too, and the given fields are enough for a match.
    async waitFor(frame: object): Promise<void> {
      await expect.poll(() => frames, { timeout: 10_000 }).toContainEqual(expect.objectContaining(frame));
    },
  };
}
