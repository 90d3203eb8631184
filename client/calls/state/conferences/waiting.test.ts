import { expect, test, vi } from "vitest";
import { PEOPLE } from "../../../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../../../platform/messenger/sample/groupScripts.ts";
import { until } from "../../../conversations/testing/runningClient.ts";
import { apiJoinConference } from "../../../core/endpoints/conferences.ts";
import type { Conference } from "../../../records/conference.ts";
import { currentLogin } from "../../../session/login.ts";
import { calls } from "../callState.ts";
import { conferenceView, selectedConference } from "../conferenceView.ts";
import { refreshConferencesThrottled } from "./refreshConferencesThrottled.ts";
import { tellOfEnd } from "./tellOfEnd.ts";
import { act, begin, GROUP, JOIN, LEAVE, READ, withConferences } from "./testing/runningConferences.ts";

const { pavel, marina, olga, denis } = PEOPLE;

test.each([true, false])("a guest asks to be let in with a password, and hears the answer: %s", async (approve) => {
  const { app, server, active, stored, errorText } = await withConferences({ person: denis });
  const group = server.createGroup({ title: "Смотр", memberIds: [pavel.id, marina.id] });
  const password = "полярный день";
  const { id, join_link_token } = await act(server, pavel, `POST /v1/conversations/${group.id}/conference/start`, {
    password,
  });
  await app.do.conferences.openConferenceById(id, join_link_token);
  await app.do.conferences.joinConference(id, { password: "ночь" });
  expect(errorText()).not.toBe("");
  await app.do.conferences.joinConference(id, { password });
  expect([active(), errorText(), stored(id)?.current_user_join_state]).toEqual([undefined, "", "pending_approval"]);

  const waitError = () => app.slice(conferenceView).get().conferenceWait?.error;
  const loss = server.faults.refuse(READ, { status: 503 });
  await until(waitError);
  loss.remove();
  await until(() => !waitError());
  await act(server, pavel, `PUT /v1/conferences/${id}/join-requests/${denis.id}`, { approve });
  await until(() => (approve ? active()?.id === id : stored(id)?.current_user_join_state === "rejected"));
  if (approve) return;
  // Somebody refused is left in peace.
  const asked = server.requests(READ).length;
  await new Promise((resolve) => setTimeout(resolve, 2500));
  expect(server.requests(READ)).toHaveLength(asked);
});

test.each([true, false])(
  "whoever asks to be let in and looks elsewhere is told the answer, and enters nothing: %s",
  async (approve) => {
    const { app, server, active, notice, stored } = await withConferences({ person: denis });
    const group = server.createGroup({ title: "Смотр", memberIds: [pavel.id, marina.id] });
    const { id, join_link_token } = await act(server, pavel, `POST /v1/conversations/${group.id}/conference/start`);
    await app.do.conferences.openConferenceById(id, join_link_token);
    await app.do.conferences.joinConference(id);
    app.do.navigation.closeDetailsPanel();
    await act(server, pavel, `PUT /v1/conferences/${id}/join-requests/${denis.id}`, { approve });
    await until(() => notice() === `Вход на встречу «Смотр» ${approve ? "подтверждён" : "отклонён"}`);
    await app.do.conferences.openConferenceById(id, join_link_token).catch(() => {});
    app.hurryEffects();
    expect([active(), server.requests(JOIN).length, stored(id)?.join_token || ""]).toEqual([undefined, 1, ""]);
  },
);

test.each(["in the room", "out of reach", "at the door", "back at the door"])(
  "whoever is %s when a meeting ends is told so, and once",
  async (place) => {
    const { app, server, active, page, stored } = await withConferences({ person: denis });
    const isGuest = place.endsWith("at the door");
    const invitees = isGuest ? [] : [denis.id];
    const { id, join_link_token } = await act(server, olga, "POST /v1/conferences", {
      title: "Смотр",
      space_id: BANK_SPACE_ID,
      planning: { start_immediately: true, time_zone: "UTC", user_ids: invitees, idempotency_key: "1" },
    });
    const hasAsked = place === "back at the door";
    const token = currentLogin(app)?.accessToken ?? "";
    if (hasAsked) await apiJoinConference(token, id, { joinLinkToken: join_link_token }).catch(() => {});
    await app.do.conferences.openConferenceById(id, join_link_token);
    if (!hasAsked) await app.do.conferences.joinConference(id);
    const state = isGuest ? "pending_approval" : "approved";
    expect([active()?.id, stored(id)?.current_user_join_state]).toEqual([isGuest ? undefined : id, state]);

    const setNotice = vi.spyOn(app.do.status, "setNotice");
    if (place === "out of reach") server.sockets.refuse();
    if (place === "out of reach") server.sockets.cut();
    await act(server, olga, `POST /v1/conferences/${id}/end`);
    if (place === "out of reach") await refreshConferencesThrottled(app);
    await until(() => setNotice.mock.calls.length > 0);
    expect([active(), page(), setNotice.mock.calls]).toEqual([undefined, null, [["Встреча «Смотр» завершена"]]]);
  },
);

test("whoever is taken out of a meeting's group while out of reach is told when the connection is back", async () => {
  const { app, server, active, errorText } = await withConferences({ person: denis });
  const { id: chatId } = server.createGroup({ title: "Смотр", memberIds: [marina.id, denis.id, olga.id] });
  const { id } = await act(server, marina, `POST /v1/conversations/${chatId}/conference/start`);
  await act(server, olga, `POST /v1/conferences/${id}/join`);
  await app.do.conferences.openConferenceById(id);
  await app.do.conferences.joinConference(id);
  expect(active()?.id).toBe(id);
  server.sockets.refuse();
  server.sockets.cut();
  await server.request(marina.id, `DELETE /v1/conversations/${chatId}/members/${denis.id}`);
  await refreshConferencesThrottled(app);
  const told = "Вы больше не в конференции «Смотр»";
  await until(() => errorText() === told);
  expect(active()).toBeUndefined();
  // What the media room still reports is refused.
  await app.do.conferenceManagement.updateConferenceParticipant(id, { microphoneMuted: true });
  expect(errorText()).toBe(told);
});

test("an organiser is told of the meeting that he has cancelled, but not of the one that he ends", async () => {
  const { app, server, openChat, active, page, notice, stored } = await withConferences();
  const { id } = await act(server, pavel, "POST /v1/conferences", {
    title: "Смотр",
    space_id: BANK_SPACE_ID,
    planned_start_at: new Date(Date.now() + 3_600_000).toISOString(),
  });
  await openChat(GROUP);
  await app.do.conferences.startGroupConferenceCall();
  const running = active()?.id ?? "";
  await app.do.conferences.endConference(running);
  expect([stored(running)?.status, notice()]).toEqual(["finished", undefined]);
  await app.do.conferences.openConferenceById(id);
  await app.do.conferences.endConference(id);
  expect([page(), notice()]).toEqual([null, "Встреча «Смотр» отменена"]);
  // The news of the plan says the same a moment later.
  const setNotice = vi.spyOn(app.do.status, "setNotice");
  tellOfEnd(app, { title: "Смотр", status: "cancelled" });
  expect(setNotice).not.toHaveBeenCalled();
});

test("a guest is let in though the answer gets lost, and nobody is told of a failure", async () => {
  const { app, server, stored, errorText } = await withConferences();
  const group = server.createGroup({ title: "Смотр", memberIds: [pavel.id, marina.id] });
  const { id, join_link_token } = await act(server, pavel, `POST /v1/conversations/${group.id}/conference/start`);
  await act(server, denis, `POST /v1/conferences/${id}/join`, { join_link_token });
  await until(() => stored(id)?.pending_join_requests?.length === 1);
  server.faults.drop("PUT /v1/conferences/:id/join-requests/:user", { lose: "answer", times: 1 });
  await app.do.conferenceManagement.answerConferenceJoinRequest(id, denis.id, true);
  expect([errorText(), stored(id)?.pending_join_requests]).toEqual(["", []]);
});

test("a guest who is in before the answer to their admission is seen there", async () => {
  const { app, server, stored } = await withConferences();
  const group = server.createGroup({ title: "Смотр", memberIds: [pavel.id, marina.id] });
  const { id, join_link_token } = await act(server, pavel, `POST /v1/conversations/${group.id}/conference/start`);
  const enter = () => act(server, denis, `POST /v1/conferences/${id}/join`, { join_link_token });
  const isThere = () => stored(id)?.endpoints?.some(({ user_id }) => user_id === denis.id);
  await enter();
  await until(() => stored(id)?.pending_join_requests?.length === 1);
  const answers = server.faults.hold("PUT /v1/conferences/:id/join-requests/:user");
  const admitting = app.do.conferenceManagement.answerConferenceJoinRequest(id, denis.id, true);
  const answer = await answers.next();
  await enter();
  await until(isThere);
  answer.release();
  await admitting;
  await until(isThere);
});

test("whoever refuses a guest whom a colleague has let in learns of it", async () => {
  const { app, server, stored, notice, errorText } = await withConferences();
  const group = server.createGroup({ title: "Смотр", memberIds: [pavel.id, marina.id] });
  const { id, join_link_token } = await act(server, pavel, `POST /v1/conversations/${group.id}/conference/start`);
  await act(server, denis, `POST /v1/conferences/${id}/join`, { join_link_token });
  await until(() => stored(id)?.pending_join_requests?.length === 1);
  await act(server, marina, `PUT /v1/conferences/${id}/join-requests/${denis.id}`, { approve: true });
  await app.do.conferenceManagement.answerConferenceJoinRequest(id, denis.id, false);
  expect([errorText(), notice()]).toEqual(["", "Вход уже подтверждён другим участником: Денис Ковалёв"]);
});

/** The server tells of a plan that this user can neither start nor enter before its organiser has come. */
function planFor(conferenceId: string) {
  const plan = { status: "planned", planning: { revision: 1 }, can_manage_settings: false, active_session_id: "" };
  const through = fetch;
  let isPlanned = true;
  vi.stubGlobal("fetch", async (address: string, init?: RequestInit) => {
    const response = await through(address, init);
    if (!isPlanned || !response.ok || init?.method === "POST" || !address.includes(`/v1/conferences/${conferenceId}`))
      return response;
    const { conference } = (await response.json()) as { conference: Conference };
    return Response.json({ conference: { ...conference, ...plan } });
  });
  return () => (isPlanned = false);
}

test("a meeting to which a guest has followed a link stays in their list, and leads back to its page", async () => {
  const { app, server, stored } = await withConferences({ person: denis });
  const { id, join_link_token } = await act(server, olga, "POST /v1/conferences", {
    title: "Смотр",
    space_id: BANK_SPACE_ID,
    planned_start_at: new Date(Date.now() + 3_600_000).toISOString(),
    planning: { time_zone: "UTC", idempotency_key: "1" },
  });
  await app.do.conferences.openConferenceById(id, join_link_token);
  app.do.navigation.closeDetailsPanel();
  await refreshConferencesThrottled(app);
  expect(stored(id)?.title).toBe("Смотр");
  await app.do.conferences.openConferenceById(id);
  expect(selectedConference(app)?.id).toBe(id);
});

test("whoever cannot start a meeting waits on its page, unless they have paused, and comes in with its organiser", async () => {
  const { app, server, active, wait } = await withConferences();
  const { id } = await begin(server);
  const start = planFor(id);
  await app.do.conferences.openConferenceById(id);
  await until(() => wait() === "waiting");
  const lookElsewhere = async () => {
    app.do.navigation.closeDetailsPanel();
    app.hurryEffects();
    await app.do.conferences.openConferenceById(id);
    app.hurryEffects();
  };
  await lookElsewhere();
  expect(wait()).toBe("waiting");
  await app.do.conferences.pauseConferenceWait();
  await lookElsewhere();
  expect(wait()).toBe("paused");
  await app.do.conferences.resumeConferenceWait();

  server.faults.refuse(READ, { status: 503, times: 1 });
  await until(() => app.slice(conferenceView).get().conferenceWait?.error);
  expect(server.requests(JOIN)).toEqual([]);
  start();
  await until(() => active()?.id === id);
  expect(wait()).toBe("complete");
});

test("a meeting that begins waits for the end of the conversation that the user is in", async () => {
  const { app, server, openChat, active, stored } = await withConferences();
  const group = server.createGroup({ title: "Смотр", memberIds: [pavel.id, marina.id] });
  const { id } = await act(server, marina, `POST /v1/conversations/${group.id}/conference/start`);
  const start = planFor(id);
  await openChat(GROUP);
  await app.do.conferences.startGroupConferenceCall();
  const current = active()?.id ?? "";
  await app.do.conferences.openConferenceById(id);
  await until(() => stored(id)?.status === "planned");
  const joined = server.requests(JOIN).length;
  start();
  await until(() => stored(id)?.status === "ongoing");
  expect([active()?.id, server.requests(JOIN).length]).toEqual([current, joined]);
  await app.do.conferences.leaveConference(current);
  await until(() => active()?.id === id);
});

/** The meeting has begun, and this device is on its way into it. */
async function withJoinUnderWay() {
  const rig = await withConferences();
  const { app, server, wait } = rig;
  const { id } = await begin(server);
  const start = planFor(id);
  await app.do.conferences.openConferenceById(id);
  await until(() => wait() === "waiting");
  const joins = server.faults.hold(JOIN, { times: 1 });
  start();
  return { ...rig, id, join: await joins.next() };
}

test("a join that is given up on its way is taken back", async () => {
  const { app, server, active, join } = await withJoinUnderWay();
  await app.do.conferences.pauseConferenceWait();
  app.hurryEffects();
  join.release();
  await until(() => server.requests(LEAVE).length === 1);
  expect(active()).toBeUndefined();
});

test("a meeting that begins while the user answers a call waits for the end of the call", async () => {
  const { app, server, active, id, join } = await withJoinUnderWay();
  const call = await server.calls.start(olga.id, pavel.id, "audio");
  await app.do.calls.answerCall(call.id, false);
  join.release();
  await until(() => server.requests(LEAVE).length === 1);
  expect([active(), app.slice(calls).get().activeCallId]).toEqual([undefined, call.id]);
  await app.do.calls.leaveCall(call.id);
  await until(() => active()?.id === id);
});
