import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { TokenVerifier } from "livekit-server-sdk";
import { expect, onTestFinished, test } from "vitest";
import type { Call, CallHistoryEntry } from "../../../../client/records/call.ts";
import { CHATS, PEOPLE } from "../../sample/facts.ts";
import { type MessengerServer, startMessengerServer } from "../../server.ts";
import { caller, callerAs, listen, testServer } from "../../testClient.ts";

const { pavel, marina, anna, olga, denis, ilya, vera } = PEOPLE;

/** One signed-in device with its socket. */
async function device(server: MessengerServer, person: { id: string }) {
  const { accessToken, currentDevice } = server.mintSession(person.id);
  const request = caller(server, accessToken);
  const socket = await listen(server, accessToken);
  const ask = request<{ call: Call; code?: string }>;
  return {
    ...socket,
    accessToken,
    request,
    identity: `${person.id}:${currentDevice?.device_id}`,
    place: (chatId = CHATS.pavelMarina.id) => ask("POST /v1/calls", { conversation_id: chatId, kind: "video" }),
    act: ({ id }: Call, action: string, body?: object) => ask(`POST /v1/calls/${id}/${action}`, body),
    read: async ({ id }: Call) => (await ask(`GET /v1/calls/${id}`)).call,
    hears: (type: string, payload: object) => socket.waitFor({ type, payload: expect.objectContaining(payload) }),
  };
}

async function ringingCall(options?: Parameters<typeof testServer>[0]) {
  const server = await testServer(options);
  const [his, hers] = [await device(server, pavel), await device(server, marina)];
  return { server, his, hers, call: (await his.place()).call };
}

const statesIn = ({ participants }: Call) => participants.map(({ state }) => state);

test("each device hears of a call in its own words, and only those in it get a key", async () => {
  const server = await testServer();
  const [his, hisOther] = [await device(server, pavel), await device(server, pavel)];
  const [hers, herOther] = [await device(server, marina), await device(server, marina)];
  const { call } = await his.place();
  await his.hears("call.created", { join_token: call.join_token, initiated_by_current_device: true });
  await hisOther.hears("call.updated", { join_token: "", initiated_by_current_device: false });
  await herOther.hears("call.invite", { join_token: "", current_device_state: "ringing" });

  const answered = (await hers.act(call, "answer", { invitation_generation: 1 })).call;
  expect(answered.endpoints?.filter((each) => each.is_current_device)).toMatchObject([
    { livekit_identity: hers.identity },
  ]);
  await his.hears("call.updated", { status: "active", join_token: call.join_token });
  await herOther.hears("call.invite.resolved", { reason: "answered", invitation_generation: 1 });
  await herOther.hears("call.updated", { join_token: "", current_device_state: "can_join" });
  const replayed = await listen(server, herOther.accessToken, herOther.frames[0]?.event_id);
  await replayed.waitFor({ type: "call.invite.resolved" });
  expect(JSON.stringify([herOther.frames, replayed.frames])).not.toContain(answered.join_token);

  expect((await herOther.act(call, "decline")).call.status).toBe("active");
  expect((await herOther.act(call, "answer")).call.endpoints).toHaveLength(3);
  expect(statesIn((await hers.act(call, "leave")).call)).toEqual(["joined", "joined"]);
  expect((await herOther.act(call, "leave")).call).toMatchObject({ status: "ended", join_token: "" });
  expect(await his.act(call, "leave")).toMatchObject({ http: 400, code: "invalid_call" });
});

type Scene = Awaited<ReturnType<typeof ringingCall>>;

test.for<[string, Call["status"], (scene: Scene) => unknown]>([
  ["she declines", "declined", ({ hers, call }) => hers.act(call, "decline")],
  ["she hangs up on the ringing", "declined", ({ hers, call }) => hers.act(call, "leave")],
  ["he gives up", "cancelled", ({ his, call }) => his.act(call, "leave")],
  ["it rings out", "missed", ({ server }) => (server.settings.ringSeconds = 0)],
  ["his session ends", "cancelled", ({ server }) => server.revokeSessions(pavel.id)],
  [
    "his device vanishes in mid-call",
    "ended",
    async ({ server, hers, call }) => {
      await hers.act(call, "answer");
      server.settings.vanishSeconds = 0.1;
      server.sockets.cut(pavel.id);
    },
  ],
])("when %s, the call is %s", async ([, status, happen]) => {
  const scene = await ringingCall();
  const { hers, call } = scene;
  await happen(scene);
  await hers.hears("call.ended", { status, current_device_state: "left" });
  await hers.hears("call.invite.resolved", { call_id: call.id });
  const { calls } = await hers.request<{ calls: CallHistoryEntry[] }>("GET /v1/calls");
  const asSheKnowsIt = status === "cancelled" ? "missed" : status;
  expect(calls).toMatchObject([
    { call_id: call.id, status: asSheKnowsIt, title: pavel.name, ended_at: expect.any(String) },
  ]);
  expect((await hers.act(call, "answer")).code).toBe("invalid_call");
});

test("people are added up to five, and an answer to an earlier invitation does not count", async () => {
  const { server, his, hers, call } = await ringingCall();
  const annas = await device(server, anna);
  const invite = (...people: { id: string }[]) =>
    his.act(call, "participants", { user_ids: people.map(({ id }) => id) });
  expect((await annas.act(call, "answer")).http).toBe(404);
  expect((await hers.act(call, "participants", { user_ids: [anna.id] })).code).toBe("not_in_call");
  expect((await hers.act(call, "mini-subscription")).code).toBe("not_in_call");
  await hers.act(call, "answer");
  expect((await invite(anna, olga, denis, ilya)).code).toBe("call_full");
  expect((await invite(vera)).code).toBe("user_unreachable");

  await invite(anna);
  expect((await annas.act(call, "decline")).call.status).toBe("active");
  expect((await annas.act(call, "answer")).code).toBe("invitation_expired");
  await invite(anna, marina);
  expect((await annas.act(call, "answer", { invitation_generation: 1 })).code).toBe("invitation_expired");
  const afterOldRefusal = (await annas.act(call, "decline", { invitation_generation: 1 })).call;
  expect(statesIn(afterOldRefusal)).toEqual(["joined", "joined", "ringing"]);
  expect(afterOldRefusal.origin_conversation_id).toBeUndefined();
  await annas.act(call, "answer", { invitation_generation: 2 });
  expect((await his.act(call, "leave")).call.status).toBe("active");
});

test("calling each other makes one call, and answering another leaves it", async () => {
  const { server, his, hers, call } = await ringingCall();
  expect((await his.place()).call).toMatchObject({ id: call.id, status: "ringing" });
  expect((await hers.place()).call).toMatchObject({ id: call.id, status: "active" });
  await his.act(await server.calls.start(anna.id, pavel.id), "answer");
  expect((await hers.read(call)).status).toBe("ended");
});

test("the key of a device that has left stops working, and it gets a new one when it comes back", async () => {
  const { server, hers, call } = await ringingCall();
  const { join_token: first } = (await hers.act(call, "answer")).call;
  await (await device(server, marina)).act(call, "answer");
  const { config } = await hers.request<{ config: { livekit_url: string } }>("GET /v1/calls/config");
  const url = config.livekit_url;
  const statusOf = async (token = "") =>
    (await fetch(`${url.replace("ws", "http")}/rtc/validate?access_token=${token}`)).status;
  expect(await statusOf(first)).toBe(200);

  await hers.act(call, "leave");
  await expect.poll(() => statusOf(first)).toBe(401);
  const { join_token: second } = (await hers.act(call, "answer")).call;
  expect([await statusOf(first), await statusOf(second)]).toEqual([401, 200]);
});

test("groups, assistants and people behind a block cannot be called", async () => {
  const server = await testServer();
  const his = await device(server, pavel);
  await server.request(marina.id, `PUT /v1/user-blocks/${pavel.id}`);
  const answers = await Promise.all([CHATS.launch, CHATS.assistant, CHATS.pavelMarina].map(({ id }) => his.place(id)));
  expect(answers.map(({ http }) => http)).toEqual([400, 403, 403]);
});

test("colleagues see who is on a call", async () => {
  const { server, his, hers, call } = await ringingCall();
  const activity = (kind: string) => ({
    user_id: pavel.id,
    status_revision: expect.any(Number),
    call_activity: expect.objectContaining({ kind }),
  });
  await hers.hears("user.call_activity.updated", activity("on_call"));
  expect(await server.request(marina.id, "POST /v1/user-statuses/batch", { user_ids: [pavel.id] })).toMatchObject({
    statuses: [activity("on_call")],
  });
  await his.act(call, "leave");
  await hers.hears("user.call_activity.updated", activity("none"));
});

test("an external media server gets tokens that its own library accepts", async () => {
  const externalMedia = {
    url: "wss://media.example",
    key: "key",
    secret: "a secret of at least thirty-two characters",
  };
  const { his, call } = await ringingCall({ externalMedia });
  const verifier = new TokenVerifier(externalMedia.key, externalMedia.secret);
  const compact = await his.request<{ join_token: string }>(`POST /v1/calls/${call.id}/mini-subscription`);
  expect(await his.request("GET /v1/calls/config")).toMatchObject({ config: { livekit_url: externalMedia.url } });
  expect(await verifier.verify(call.join_token ?? "")).toMatchObject({
    sub: his.identity,
    name: pavel.name,
    video: { room: call.room_name, roomJoin: true, canPublish: true },
  });
  expect(await verifier.verify(compact.join_token)).toMatchObject({
    sub: `${his.identity}:desktop-mini`,
    video: { canSubscribe: true, canPublish: false, canPublishData: false },
  });
});

test("a call does not outlive the server's run, but its history does", async () => {
  const folder = mkdtempSync(join(tmpdir(), "velmo-calls-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const stateFile = join(folder, "state");
  const first = await startMessengerServer({ stateFile, answers: false });
  await first.calls.start(pavel.id, marina.id);
  await first.calls.answer(marina.id);
  await first.close();
  const second = await testServer({ stateFile });
  const { calls } = await callerAs(second, pavel)<{ calls: CallHistoryEntry[] }>("GET /v1/calls");
  expect(calls[0]).toMatchObject({ title: marina.name, status: "ended" });
});

test("Марина answers and rings when asked, until she is really here", async () => {
  const server = await testServer({ answers: true, answerPace: 0 });
  const his = await device(server, pavel);
  const { call } = await his.place();
  await his.hears("call.updated", { id: call.id, status: "active" });
  await his.act(call, "leave");

  const answerTo = async (text: string) => {
    server.post(pavel.id, CHATS.pavelMarina.id, text);
    await expect.poll(() => server.messages(CHATS.pavelMarina.id).at(-1)?.senderId).toBe(marina.id);
  };
  await answerTo("Я позвонил подрядчику, а ты не позвонишь?");
  expect(server.calls.current(pavel.id)).toBeUndefined();
  await answerTo("Марина, позвони мне");
  await his.hears("call.invite", { created_by: marina.id });

  const hers = await device(server, marina);
  await his.hears("call.ended", { created_by: marina.id, status: "cancelled" });
  server.settings.ringSeconds = 0.2;
  await his.place();
  await hers.hears("call.ended", { status: "missed" });
});
