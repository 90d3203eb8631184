/*
 * Runs real messenger servers and checks them from outside: which paths are served, what outlives
 * a restart, how faults are held and released, and how generated chats are listed. Each test
 * starts its own server through testServer, which also closes it. State is shared between two
 * servers just where a test gives both the same state file. Requests go through caller or
 * callerAs, except where a test needs to control the raw path and Host header.
 */
import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { get, type IncomingMessage } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { expect, onTestFinished, test } from "vitest";
import type { CallConfig } from "../../client/records/call.ts";
import type { ConversationSummary } from "../../client/records/conversation.ts";
import { CHATS, PEOPLE } from "./sample/facts.ts";
import { generatedChat } from "./sample/generated.ts";
import { caller, callerAs, testServer } from "./testClient.ts";

const { pavel } = PEOPLE;

/**
 * The folder goes away with everything in it once the calling test has finished, so each call
 * gives a fresh one.
 */
function temporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), "velmo-server-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return folder;
}

test("the client is served on deep paths, and nothing beside it", async () => {
  const folder = temporaryFolder();
  mkdirSync(join(folder, "client/assets"), { recursive: true });
  writeFileSync(join(folder, "client/index.html"), "page");
  writeFileSync(join(folder, "client/assets/app.js"), "script");
  writeFileSync(join(folder, "secret.txt"), "secret");
  const { port } = await testServer({ clientDir: join(folder, "client") });

  // An answer is the beginning of the status, a space and the body. "404 " therefore leaves the
  // body open, while "200 page" also tells which file came.
  const cases: [path: string, answer: string, host?: string][] = [
    ["/", "200 page"],
    ["/moderation/reports", "200 page"],
    ["/invite/assets/app.js", "200 script"],
    ["/assets/gone.js", "404 "],
    ["/downloads/velmo", "404 "],
    ["/..%2Fsecret.txt", "400 "],
    ["/v1/nothing", '404 {"code":"not_found"'],
    ["/.well-known/velmo", '200 {"schema_version":1'],
    ["/api/.well-known/velmo", '200 {"schema_version":1'],
    ["/", "421 ", "rebound.example"],
  ];
  for (const [path, answer, host = `localhost:${port}`] of cases) {
    // Node's own `get` sends the path and the Host header just as written, which the encoded slash
    // and the foreign host depend on.
    const [response] = (await once(get({ port, path, headers: { host } }), "response")) as [IncomingMessage];
    expect(`${response.statusCode} ${await text(response)}`.slice(0, answer.length), path).toBe(answer);
  }
});

test("sessions, messages, repeated sends and the address for calls survive a restart", async () => {
  const stateFile = join(temporaryFolder(), "state");
  const send = `POST /v1/conversations/${CHATS.saved.id}/messages`;
  const first = await testServer({ stateFile });
  const { accessToken } = first.mintSession(pavel.id);
  const sent = await caller(first, accessToken)(send, { body: "На память", client_request_id: "once" });
  const { config } = await caller(first, accessToken)("GET /v1/calls/config");
  // Closing writes the state at once, so the second server finds it without waiting for the
  // delayed save.
  await first.close();

  const second = await testServer({ stateFile });
  // The same client_request_id must bring back the first answer, the message's id included, and
  // not a second message.
  expect(await caller(second, accessToken)(send, { body: "На память", client_request_id: "once" })).toEqual(sent);
  const { livekit_url: mediaAddress = "" } = config as CallConfig;
  // Any HTTP answer, even a 404, shows that something listens at the old address again. fetch does
  // not take ws: addresses, hence the change of scheme.
  expect(await fetch(`${mediaAddress.replace("ws:", "http:")}/nothing`)).toMatchObject({ status: 404 });
  // A server without the state file has a state of its own, so the token means nothing to it.
  expect(await caller(await testServer(), accessToken)("GET /v1/spaces")).toMatchObject({ http: 401 });
});

test("held answers are released in any order, and a refusal lasts as long as asked", async () => {
  const server = await testServer();
  const call = callerAs(server, pavel);
  const held = server.faults.hold("GET /v1/spaces", { times: 2 });
  const early = call("GET /v1/spaces");
  await held.next();
  const late = call("GET /v1/spaces");
  (await held.next()).release();
  await late;
  // Requests are listed in the order they came. The first is still held and has no status,
  // although the second is already answered.
  expect(server.requests("GET /v1/spaces").map(({ status }) => status)).toEqual([undefined, 200]);
  // Removing the hold lets the first request go; without it `await early` would not end.
  held.remove();
  await early;

  server.faults.refuse("GET /v1/spaces", { status: 500, times: 1 });
  // The calls route does not use up the single refusal: it falls on the first request for spaces,
  // and the next one succeeds.
  const answers = [await call("GET /v1/calls"), await call("GET /v1/spaces"), await call("GET /v1/spaces")];
  expect(answers.map(({ http }) => http)).toEqual([200, 500, 200]);
});

test("generated chats stand in the list in their order, with the asked histories read", async () => {
  // Histories go by the index of the chat: chat 0 is asked for no messages and chat 1 for 500.
  const server = await testServer({ generated: { chats: 40, histories: [0, 500] } });
  const list = await server.request<{ conversations: ConversationSummary[] }>(pavel.id, "GET /v1/conversations");
  // The times are ISO texts of one form, so comparing them as texts also orders them by time.
  const newestFirst = list.conversations.toSorted((a, b) =>
    String(b.last_activity_at).localeCompare(String(a.last_activity_at)),
  );
  expect(newestFirst.map(({ id }) => id)).toEqual(Array.from({ length: 40 }, (_, index) => generatedChat(index).id));
  expect(newestFirst[1]).toMatchObject({ ...generatedChat(1), unread_count: 0 });
  expect(server.messages(generatedChat(1).id)).toHaveLength(500);
});
