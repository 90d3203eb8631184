/*
 * Runs real media servers on loopback and meets them as a page, as an administrator and through
 * the test controls. A test starts its own server, which is closed when the test finishes, passed
 * or not. Tokens come from the LiveKit SDK and not from the server's own signing code, so the
 * tests also show that the two agree on the format. A first message over the socket counts as
 * being let in.
 */
import { once } from "node:events";
import { ConnectionQuality, SignalResponse } from "@livekit/protocol";
import { AccessToken, RoomServiceClient, type VideoGrant } from "livekit-server-sdk";
import { expect, onTestFinished, test } from "vitest";
import { WebSocket } from "ws";
import { createMediaServer } from "./mediaServer.ts";

const KEY = "key";
const SECRET = "a secret of at least thirty-two characters";
const GRANT = { room: "hall", roomJoin: true };

async function startServer() {
  const server = createMediaServer({ key: KEY, secret: SECRET });
  onTestFinished(() => server.close());
  return { server, url: await server.url() };
}

function tokenFor(
  grant: VideoGrant,
  { key = KEY, secret = SECRET, ttl = 60, identity = "anna" } = {},
): Promise<string> {
  const token = new AccessToken(key, secret, { identity, name: "Анна", metadata: "{}", ttl });
  token.addGrant(grant);
  return token.toJwt();
}

/** Gives the first thing that the server says. */
async function connect(url: string, token: string) {
  // A refused handshake makes the socket emit "error", which rejects `once`. Its message holds the
  // HTTP status, hence the tests that look for "401".
  const socket = new WebSocket(`${url}/rtc?access_token=${token}`);
  const [bytes] = await once(socket, "message");
  return { socket, first: SignalResponse.fromBinary(bytes).message };
}

test("only a genuine, current token for a room opens the door", async () => {
  const { url } = await startServer();
  // The header and signature of one genuine token are put around the claims of another, so only
  // the signature can give it away.
  const [header, , signature] = (await tokenFor(GRANT)).split(".");
  const [, otherRoom] = (await tokenFor({ ...GRANT, room: "board" })).split(".");
  // In order: no token, swapped claims, a token that declares itself unsigned, a wrong secret, an
  // unknown key, an expired token, and one without the right to join.
  const refused = [
    "",
    `${header}.${otherRoom}.${signature}`,
    `${Buffer.from('{"alg":"none"}').toString("base64url")}.${otherRoom}.`,
    await tokenFor(GRANT, { secret: `not ${SECRET}` }),
    await tokenFor(GRANT, { key: "another" }),
    await tokenFor(GRANT, { ttl: -1 }),
    await tokenFor({ room: "hall" }),
  ];
  for (const token of refused) await expect(connect(url, token)).rejects.toThrow("401");

  const { first } = await connect(url, await tokenFor({ ...GRANT, canPublish: false }));
  expect(first.value).toMatchObject({
    room: { name: "hall" },
    participant: { identity: "anna", name: "Анна", metadata: "{}", permission: { canPublish: false } },
  });
});

test("someone is put out by the room's administrator, not by a fellow member", async () => {
  const { server, url } = await startServer();
  const token = await tokenFor(GRANT);
  await connect(url, token);
  // The client sends the member's own token here, which is genuine but gives no administrator's
  // right.
  await expect(new RoomServiceClient(url, KEY, SECRET, { token }).removeParticipant("hall", "anna")).rejects.toThrow();
  expect(await server.controls.members()).toHaveLength(1);
  await new RoomServiceClient(url, KEY, SECRET).removeParticipant("hall", "anna");
  expect(await server.controls.members()).toEqual([]);
  // The token has not expired, yet the removal also bars the tokens that were handed out before
  // it.
  await expect(connect(url, token)).rejects.toThrow("401");
});

// Silence is noticed in real time, so the test needs far more than the usual limit.
test("the others hear of a listener whose line has gone silent", { timeout: 40_000 }, async () => {
  const { url } = await startServer();
  const { socket } = await connect(url, await tokenFor(GRANT));
  const { promise: isTold, resolve } = Promise.withResolvers<void>();
  socket.on("message", (bytes: Buffer) => {
    const { message } = SignalResponse.fromBinary(bytes);
    const updates = message.case === "connectionQuality" ? message.value.updates : [];
    if (updates.some(({ participantSid, quality }) => participantSid === sid && quality === ConnectionQuality.LOST))
      resolve();
  });
  // Boris connects and then sends nothing; Anna's socket has to hear that his connection is lost.
  const { first } = await connect(url, await tokenFor(GRANT, { identity: "boris" }));
  const sid = first.case === "join" ? first.value.participant?.sid : undefined;
  await isTold;
});

test("a held join goes on when it is released, and closing ends both those inside and those who wait", async () => {
  const { server, url } = await startServer();
  const token = await tokenFor(GRANT);
  const release = server.controls.holdJoins();
  const held = connect(url, token);
  // This request starts the forwarder. Without one, `members` gives an empty list unasked, which
  // would prove nothing about the held page.
  await fetch(url.replace("ws", "http"));
  expect(await server.controls.members()).toEqual([]);
  release();
  const { socket } = await held;

  server.controls.holdJoins();
  // Both ends are watched before closing begins, so that neither can pass unseen.
  const ends = Promise.all([once(socket, "close"), expect(connect(url, token)).rejects.toThrow()]);
  await server.close();
  await ends;
});
