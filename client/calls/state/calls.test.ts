import { expect, onTestFinished, test, vi } from "vitest";
import { CHATS, PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { startClient, startServer, until, type LocalServer } from "../../conversations/testing/runningClient.ts";
import { apiAnswerCall, apiLeaveCall, apiSetCallParticipantMedia } from "../../core/endpoints/calls.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { currentLogin, isConnected } from "../../session/login.ts";
import { getDeviceId } from "../../session/record/deviceId.ts";
import { currentSession } from "../../session/sessionState.ts";
import { callKeyOf, openCallRooms } from "../engine/room/callRoomRegistry.ts";
import { callConfiguration, refreshCallConfig } from "./callConfiguration.ts";
import { readCall } from "./callIntake.ts";
import { calls, callSigns } from "./callState.ts";
import { activeCallOf, callView, updateCallUiState } from "./callView.ts";
import { callsFeature, liveCallsFeature } from "./feature.ts";
import { minimizeActiveSession } from "./minimizing.ts";
import { refreshCalls } from "./refreshCalls.ts";
import { callAudioPlayer } from "./ringing.ts";

vi.mock("../../look/overlays/questions.tsx", () => ({ askToConfirm: async () => true }));

const { pavel, marina } = PEOPLE;
const CALL = "GET /v1/calls/:id";
const LEAVE = "POST /v1/calls/:id/leave";
const PAST_THE_REPEAT_MS = 2500;

async function withCalls(prepare?: (server: LocalServer) => unknown) {
  const { server } = await startServer();
  await prepare?.(server);
  const client = await startClient(server);
  const { app } = client;
  const player = app.resource(callAudioPlayer);
  vi.spyOn(player, "unlock").mockResolvedValue();
  const setCall = vi.spyOn(player, "setCall");
  const stop = vi.spyOn(player, "stop");
  app.add(callsFeature);
  app.add(liveCallsFeature);
  const active = () => activeCallOf(app);
  return {
    ...client,
    server,
    active,
    stop,
    state: () => app.slice(calls).get(),
    sound: () => setCall.mock.lastCall?.[0]?.kind,
    errorText: () => app.slice(statusLine).get().errorText,
    notice: () => app.slice(statusLine).get().notice?.text,
    async ring() {
      const { id } = await server.calls.start(marina.id, pavel.id, "video");
      await until(() => active()?.id === id && setCall.mock.lastCall?.[0]?.id === id);
      return id;
    },
  };
}

/** Stands for the call's media. */
function holdRoom(callId: string) {
  const release = vi.fn();
  openCallRooms.set(callKeyOf(callId, pavel.id, getDeviceId()), { release });
  onTestFinished(() => openCallRooms.clear());
  return release;
}

test("a double press places one call, which rings back until it is answered and steps aside for a chat", async () => {
  const { app, server, openChat, active, sound, state } = await withCalls();
  await openChat(CHATS.pavelMarina.id);
  await Promise.all([app.do.calls.startConversationCall("audio"), app.do.calls.startConversationCall("audio")]);
  expect(server.requests("POST /v1/calls")).toHaveLength(1);
  await until(() => sound() === "ringback");
  await server.calls.answer(marina.id, { video: false });
  await until(() => active()?.status === "active" && !sound());

  await openChat(CHATS.launch.id);
  expect(state().callMinimized).toBe(true);
  await server.calls.leave(marina.id);
  await until(() => !active());
  expect(state()).toMatchObject({
    callMinimized: false,
    callHistory: [{ status: "ended" }, ...state().callHistory.slice(1)],
  });
});

test("a call that was ringing before the start is found, and so is its end while the socket is away", async () => {
  const { app, server, sound } = await withCalls((before) => before.calls.start(marina.id, pavel.id, "audio"));
  await until(() => sound() === "incoming");
  expect(app.slice(callSigns).get().callStateByConversation[CHATS.pavelMarina.id]?.incoming).toBe(true);
  server.sockets.refuse();
  server.sockets.cut();
  await server.calls.leave(marina.id);
  await until(() => !sound() && !app.slice(callSigns).get().incomingCall);
});

test.each([
  ["the answer", "active"],
  ["the call's end", undefined],
])("a reading that %s has overtaken does not bring the ringing back", async (_, status) => {
  const { app, server, ring, active, state } = await withCalls();
  const id = await ring();
  await until(() => server.requests(CALL).length > 0);
  const login = currentLogin(app);
  if (!login) throw new Error("Signed out");
  await readCall(app, id, login);
  const held = server.faults.hold(CALL, { times: 1 });
  const reading = readCall(app, id, login);
  const stale = await held.next();
  await (status ? app.do.calls.answerCall(id, false) : server.calls.leave(marina.id));
  await until(() => active()?.status === status);
  stale.release();
  await reading;
  expect(state().callsById[id]?.status).toBe(status ?? "cancelled");
});

test("hanging up is silent and off the air before the server answers, and wins over an answer on its way", async () => {
  const { app, server, ring, active, stop, state } = await withCalls();
  const id = await ring();
  expect(minimizeActiveSession(app)).toBe(false);
  const release = holdRoom(id);
  const answers = server.faults.hold("POST /v1/calls/:id/answer");
  const leaves = server.faults.hold(LEAVE);
  stop.mockClear();
  const answering = app.do.calls.answerCall(id, true);
  const answer = await answers.next();
  expect(stop).toHaveBeenCalled();
  const leaving = app.do.calls.leaveCall(id);
  const leave = await leaves.next();
  expect([active(), release.mock.calls.length > 0]).toEqual([undefined, true]);
  answer.release();
  expect(await answering).toBeUndefined();
  leave.release();
  await leaving;
  expect(state()).toMatchObject({ activeCallId: "", callsById: { [id]: { status: "ended" } } });
});

test.each(["stays away", "answers again", "goes back from the list"])(
  "the others hear of a hang-up without network, with or without a socket, unless the user is back: %s",
  async (what) => {
    const { app, server, ring, active, errorText, notice } = await withCalls();
    const id = await ring();
    await app.do.calls.answerCall(id, false);
    const loss = server.faults.drop(LEAVE);
    server.sockets.refuse();
    server.sockets.cut();
    await app.do.calls.leaveCall(id);
    expect([errorText(), notice()]).toEqual(["", expect.stringMatching(/^Вы вышли из разговора\. /)]);
    loss.remove();
    if (what === "stays away") return until(() => !server.calls.current(pavel.id));
    await (what === "answers again" ? app.do.calls.answerCall(id, false) : app.do.calls.openCall(id));
    server.sockets.accept();
    await until(() => isConnected(app));
    await new Promise((resolve) => setTimeout(resolve, PAST_THE_REPEAT_MS));
    expect([active()?.id, server.requests(LEAVE).length]).toEqual([id, 1]);
  },
);

test("the sentence about an answer that failed goes with its call, which was missed", async () => {
  const { app, server, ring, active, errorText, state } = await withCalls();
  const id = await ring();
  server.faults.drop("POST /v1/calls/:id/answer");
  await app.do.calls.answerCall(id, false);
  expect(errorText()).toMatch(/^Не удалось принять звонок\. /);
  await server.calls.leave(marina.id);
  await until(() => !active() && errorText() === "");
  expect(state().callHistory[0]).toMatchObject({ call_id: id, status: "missed" });
});

test("an answer of which only the reply is lost is no failure", async () => {
  const { app, server, ring, active, errorText } = await withCalls();
  const id = await ring();
  server.faults.drop("POST /v1/calls/:id/answer", { times: 1, lose: "answer" });
  await app.do.calls.answerCall(id, false);
  await until(() => active()?.current_device_state === "joined" && errorText() === "");
});

test("a hang-up whose answer was lost does not decline the next ring", async () => {
  const { app, server, ring, state } = await withCalls();
  const id = await ring();
  await app.do.calls.answerCall(id, false);
  await app.do.calls.inviteCallParticipants(id, [PEOPLE.timur.id]);
  await server.calls.answer(PEOPLE.timur.id, { video: false });
  server.faults.drop(LEAVE, { lose: "answer", times: 1 });
  await app.do.calls.leaveCall(id);
  const second = await server.calls.start(PEOPLE.olga.id, pavel.id, "audio");
  await app.do.calls.answerCall(second.id, false);
  await server.calls.invite(marina.id, [pavel.id]);
  const rings = () => state().callsById[id]?.current_device_state === "ringing";
  await until(rings);
  await new Promise((resolve) => setTimeout(resolve, PAST_THE_REPEAT_MS));
  expect([rings(), server.requests(LEAVE).length]).toEqual([true, 1]);
});

test("a call that is declined without a connection rings no more, and the failure is told", async () => {
  const { app, server, ring, active, errorText } = await withCalls();
  const id = await ring();
  server.faults.drop("POST /v1/calls/:id/decline", { times: 1 });
  await app.do.calls.declineCall(id);
  expect(errorText()).toMatch(/^Не удалось отклонить звонок\. /);
  await refreshCalls(app);
  app.hurryEffects();
  expect([active(), app.slice(callSigns).get().incomingCall]).toEqual([undefined, null]);
});

test("a tab that still rings does not decline the call that another tab has answered", async () => {
  const { app, server, ring, active, state } = await withCalls();
  const id = await ring();
  server.sockets.refuse();
  server.sockets.cut();
  await apiAnswerCall(currentLogin(app)?.accessToken ?? "", id, {});
  await app.do.calls.declineCall(id);
  expect([active(), state().callsById[id]?.current_device_state]).toEqual([undefined, "joined"]);
  expect(server.requests(LEAVE)).toHaveLength(0);
});

test("whom this tab has declined before does not take the call from the tab that answers when it rings again", async () => {
  const { olga } = PEOPLE;
  const { app, server, active, sound, state } = await withCalls();
  const { id } = await server.calls.start(marina.id, olga.id, "audio");
  await server.calls.answer(olga.id, { video: false });
  await server.calls.invite(marina.id, [pavel.id]);
  await until(() => sound() === "incoming");
  await app.do.calls.declineCall(id);
  await server.calls.invite(marina.id, [pavel.id]);
  await until(() => active()?.current_device_state === "ringing");
  await apiAnswerCall(currentLogin(app)?.accessToken ?? "", id, {});
  await until(() => state().callsById[id]?.current_device_state === "joined");
  expect(active()).toBeUndefined();
});

test("a call that is answered while another one is being placed stays", async () => {
  const { app, server, ring, active } = await withCalls();
  const held = server.faults.hold("POST /v1/conversations/dm", { times: 1 });
  const calling = app.do.calls.callPerson(PEOPLE.olga.id, "audio");
  const chat = await held.next();
  const id = await ring();
  await app.do.calls.answerCall(id, false);
  chat.release();
  await calling;
  expect([active()?.id, server.requests("POST /v1/calls")]).toEqual([id, []]);
});

test("signing out is off the air before the server answers", async () => {
  const { app, server, ring, active } = await withCalls();
  const id = await ring();
  await app.do.calls.answerCall(id, false);
  const release = holdRoom(id);
  const logouts = server.faults.hold("POST /v1/auth/logout", { times: 1 });
  const leaving = app.do.session.signOut();
  const logout = await logouts.next();
  expect([active(), release.mock.calls.length > 0]).toEqual([undefined, true]);
  logout.release();
  await leaving;
});

test("an answer that fails says why and can be repeated; changes of media arrive in order", async () => {
  const { app, server, ring, active, errorText } = await withCalls();
  const id = await ring();
  server.faults.drop("POST /v1/calls/:id/answer", { times: 1 });
  await app.do.calls.answerCall(id, false);
  expect(errorText()).toMatch(/^Не удалось принять звонок\. /);
  await app.do.calls.answerCall(id, false);
  expect([errorText(), active()?.current_device_state]).toEqual(["", "joined"]);

  const route = "PUT /v1/calls/:id/participant";
  const held = server.faults.hold(route, { times: 1 });
  const changes = [true, false].map((microphoneMuted) =>
    app.do.calls.updateCallParticipantMedia(id, { microphoneMuted }),
  );
  const first = await held.next();
  expect(server.requests(route)).toHaveLength(1);
  first.release();
  await Promise.all(changes);
  expect(server.calls.current(pavel.id)?.participants).toContainEqual(
    expect.objectContaining({ user_id: pavel.id, microphone_muted: false }),
  );
});

test("what the tab that has taken the call over turns off is off here too", async () => {
  const { app, ring, active } = await withCalls();
  const id = await ring();
  await app.do.calls.answerCall(id, true);
  await app.do.calls.updateCallParticipantMedia(id, { microphoneMuted: false });
  updateCallUiState(app, id, { ...app.slice(callView).get().callControls, isInOtherTab: true });
  const token = currentLogin(app)?.accessToken ?? "";
  await apiSetCallParticipantMedia(token, id, { microphoneMuted: true, videoEnabled: false });
  const own = () => active()?.endpoints?.find(({ user_id }) => user_id === pavel.id);
  await until(() => own()?.microphone_muted === true && own()?.video_enabled === false);
});

test("a renewed token keeps the call; a session that the server ends takes it along, with its media", async () => {
  const { app, server, ring, active, state } = await withCalls();
  const id = await ring();
  const release = holdRoom(id);
  const oldToken = currentLogin(app)?.accessToken;
  server.expireTokens();
  await app.do.calls.answerCall(id, true);
  expect(currentLogin(app)?.accessToken).not.toBe(oldToken);
  app.hurryEffects();
  expect([active()?.id, release.mock.calls.length]).toEqual([id, 0]);

  server.revokeSessions(pavel.id);
  await until(() => release.mock.calls.length > 0);
  expect(state()).toEqual(calls.initial());
});

test.each([
  [403, "Не удалось загрузить настройки звонка. Повторите подключение."],
  [503, ""],
])(
  "a configuration refused with %i shows «%s»",
  async (status, error) => {
    const settings = "GET /v1/calls/config";
    const { app, server, ring } = await withCalls((before) => before.faults.refuse(settings, { status }));
    await app.do.calls.answerCall(await ring(), false);
    expect(app.slice(callConfiguration).get()).toEqual({ config: null, error });
    const asked = server.requests(settings).length;
    server.faults.clear();
    // Only a failure that may pass is tried again by itself. Whoever presses does not wait for a moment to pass.
    if (error) await refreshCallConfig(app);
    else await until(() => app.slice(callConfiguration).get().config);
    expect(app.slice(callConfiguration).get()).toMatchObject({ config: {}, error: "" });
    expect(server.requests(settings)).toHaveLength(asked + 1);
  },
  30_000,
);

test("a call takes the background that was chosen on another device", async () => {
  const { app, server, ring } = await withCalls();
  await server.request(pavel.id, "PUT /v1/profile/me", { video_effect: { mode: "blur" } });
  await ring();
  await until(() => currentSession(app)?.videoEffect?.mode === "blur");
});

test("whoever is added to a running call is rung, and can add one more", async () => {
  const { olga, timur } = PEOPLE;
  const { app, server, active, sound } = await withCalls();
  const { id } = await server.calls.start(marina.id, olga.id, "audio");
  await server.calls.answer(olga.id, { video: false });
  await server.calls.invite(marina.id, [pavel.id]);
  await until(() => active()?.status === "active" && sound() === "incoming");
  await app.do.calls.answerCall(id, false);
  await app.do.calls.inviteCallParticipants(id, [timur.id]);
  expect(active()?.participants).toContainEqual(expect.objectContaining({ user_id: timur.id, state: "ringing" }));
  await until(() => !sound());
});

test("a device that the server has dropped is asked anew when it is invited back", async () => {
  const { app, server, active, ring, sound } = await withCalls();
  const id = await ring();
  await app.do.calls.answerCall(id, false);
  await app.do.calls.inviteCallParticipants(id, [PEOPLE.timur.id]);
  await server.calls.answer(PEOPLE.timur.id, { video: false });
  // Past the handler, so that the client hears of it from the server alone.
  await apiLeaveCall(currentLogin(app)?.accessToken ?? "", id);
  await server.calls.invite(marina.id, [pavel.id]);
  await until(() => sound() === "incoming" && active()?.current_device_state !== undefined);
  expect(active()).toMatchObject({ current_device_state: "ringing", join_token: "" });
});

test("a conversation keeps the panel while others call, until one of them is answered", async () => {
  const { app, server, active, ring, errorText, notice } = await withCalls();
  const first = await ring();
  await app.do.calls.answerCall(first, false);
  // With a third person it outlives his going.
  await app.do.calls.inviteCallParticipants(first, [PEOPLE.timur.id]);
  await server.calls.answer(PEOPLE.timur.id, { video: false });
  const second = await server.calls.start(PEOPLE.olga.id, pavel.id, "audio");
  const third = await server.calls.start(PEOPLE.aliya.id, pavel.id, "audio");
  // Both have a banner by now, which says all.
  await until(() => app.slice(callSigns).get().waitingCalls.length === 2);
  await app.do.calls.openCall(second.id);
  expect(notice()).toBeUndefined();
  await app.do.calls.declineCall(second.id);
  expect(active()?.id).toBe(first);

  await app.do.calls.answerCall(third.id, false);
  expect(active()?.id).toBe(third.id);
  expect(server.calls.current(marina.id)?.participants).toContainEqual(
    expect.objectContaining({ user_id: pavel.id, state: "left" }),
  );
  await app.do.calls.leaveCall(third.id);
  app.hurryEffects();
  expect([active(), errorText(), notice()]).toEqual([undefined, "", undefined]);
});

type Scene = Awaited<ReturnType<typeof withCalls>>;
const { timur } = PEOPLE;

test.each<[string, (scene: Scene, id: string) => unknown, string?]>([
  ["is declined", ({ server }) => server.calls.decline(marina.id), "Марина Ларина не может говорить"],
  ["rings out", ({ server }) => (server.settings.ringSeconds = 0), "Марина Ларина не отвечает"],
  ["is hung up here", ({ app }, id) => app.do.calls.leaveCall(id)],
  ["outlasts this device's connection", dropDevice, "Звонок не состоялся"],
  [
    "is hung up there",
    async ({ server, active }) => {
      await server.calls.answer(marina.id);
      await until(() => active()?.status === "active");
      await server.calls.leave(marina.id);
    },
    "Звонок завершён",
  ],
  [
    "goes on without somebody who was added",
    async ({ server, active }) => {
      await server.calls.answer(marina.id);
      await server.calls.invite(marina.id, [timur.id]);
      await until(() => active()?.participants.some(({ user_id }) => user_id === timur.id));
      await server.calls.decline(timur.id);
    },
    "Тимур Сафин не может говорить",
  ],
  [
    "goes on without this device",
    async (scene, id) => {
      await scene.server.calls.answer(marina.id);
      await scene.server.calls.invite(marina.id, [timur.id]);
      await scene.server.calls.answer(timur.id);
      await dropDevice(scene, id);
    },
    "Вы больше не в звонке",
  ],
])("whoever has placed a call that %s is told so once", async (_, happen, news) => {
  const scene = await withCalls();
  await scene.openChat(CHATS.pavelMarina.id);
  await scene.app.do.calls.startConversationCall("audio");
  await happen(scene, scene.active()?.id ?? "");
  await expectNews(scene, news);
});

/** Past the handler, so that the client hears of it from the server alone. */
function dropDevice({ app }: Scene, id: string) {
  return apiLeaveCall(currentLogin(app)?.accessToken ?? "", id);
}

async function expectNews({ app, active, errorText }: Scene, text?: string) {
  const notice = () => app.slice(statusLine).get().notice;
  await until(() => (text ? notice() : !active()));
  app.hurryEffects();
  expect([notice(), errorText()]).toEqual([text ? { id: 1, text } : null, ""]);
}
