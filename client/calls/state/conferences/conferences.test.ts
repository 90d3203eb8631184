import { expect, onTestFinished, test, vi } from "vitest";
import { CHATS, PEOPLE, SAMPLE_CONFERENCE_LINK } from "../../../../platform/messenger/sample/facts.ts";
import { spaceList } from "../../../conversations/list/conversationList.ts";
import { startClient, startServer, until } from "../../../conversations/testing/runningClient.ts";
import { apiStartChatConference } from "../../../core/endpoints/conferences.ts";
import { conferenceJoinUrl } from "../../../core/links/appLinks.ts";
import { askToConfirm } from "../../../look/overlays/questions.tsx";
import type { Conference } from "../../../records/conference.ts";
import type { RosterSnapshot } from "../../../records/conferenceSession.ts";
import { createAppRuntime } from "../../../runtime/runtime.ts";
import { currentLogin, isConnected } from "../../../session/login.ts";
import { conferenceLinkFeature } from "../../../session/guestConference/feature.ts";
import { getDeviceId } from "../../../session/record/deviceId.ts";
import { callKeyOf, openCallRooms } from "../../engine/room/callRoomRegistry.ts";
import { calls, callSigns } from "../callState.ts";
import { callView } from "../callView.ts";
import { beginEntry } from "../interruption.ts";
import { attendanceOf } from "./attendance.ts";
import { refreshConferenceSnapshot, storeConference } from "./conferenceIntake.ts";
import { conferenceLoads } from "./conferenceLoads.ts";
import { conferences } from "../conferenceState.ts";
import { findConferences } from "./findConferences.ts";
import { hideConferenceRoom } from "./entrySteps.ts";
import { loadPlanningCapabilities } from "./planningCapabilities.ts";
import { refreshConferencesThrottled } from "./refreshConferencesThrottled.ts";
import { ringingConferenceEffect } from "./ringingConference.ts";
import { act, begin, GROUP, JOIN, LEAVE, READ, withConferences } from "./testing/runningConferences.ts";

vi.mock("../../../look/overlays/questions.tsx", () => ({ askToConfirm: vi.fn(async () => true) }));

const { pavel, marina, olga, timur, anna } = PEOPLE;
const LIST = "GET /v1/conferences";

/** Stands for the conference's media. */
function holdRoom(id: string) {
  const release = vi.fn();
  openCallRooms.set(callKeyOf(id, pavel.id, getDeviceId()), { release });
  onTestFinished(() => openCallRooms.clear());
  return release;
}

test("an invitation rings, is answered once and muted, and leads into the room until the meeting ends", async () => {
  const { app, server, active, ringing, sound, page } = await withConferences();
  const { id } = await begin(server);
  await until(() => ringing()?.id === id && sound() === "incoming");

  const invited = ringing() ?? undefined;
  await Promise.all([1, 2].map(() => app.do.conferences.joinConference(id, { invited })));
  expect(server.requests(JOIN)).toHaveLength(1);
  expect(server.requests(JOIN)[0]?.body).toMatchObject({ microphone_muted: true, video_enabled: false });
  expect([active()?.id, page()]).toEqual([id, null]);
  await until(() => !ringing() && !sound());
  await until(() => attendanceOf(app, active()).count === 2);

  // An open question whether to end it for all goes with it: the answer would end the group's next meeting.
  await app.do.conferences.declineConference(id);
  await act(server, marina, `POST /v1/conferences/${id}/end`);
  await until(() => !active());
  expect(app.slice(callView).get().conferenceEndChoice).toBe("");
});

test("a meeting's link in a message leads to its page, unless it is another server's", async () => {
  const { app, page } = await withConferences();
  app.add(conferenceLinkFeature);
  expect(app.do.opening.openMessageLink("https://other.example/conference/x")).toBe(false);
  expect(app.do.opening.openMessageLink(conferenceJoinUrl(SAMPLE_CONFERENCE_LINK))).toBe(true);
  await until(() => page()?.type === "conference");
});

test("a group's button starts its conference once; leaving is off the air at once, and no late answer undoes it", async () => {
  const { app, server, openChat, active, stored, errorText } = await withConferences();
  const start = "POST /v1/conversations/:id/conference/start";
  await openChat(GROUP);
  server.faults.drop(start, { times: 1 });
  await app.do.conferences.startGroupConferenceCall();
  expect(errorText()).toMatch(/^Не удалось начать конференцию\. /);
  await Promise.all([1, 2].map(() => app.do.conferences.startGroupConferenceCall()));
  expect([errorText(), server.requests(start).length]).toEqual(["", 2]);
  const id = active()?.id ?? "";
  await server.request(marina.id, `POST /v1/conferences/${id}/join`);
  await until(() => stored(id)?.endpoints?.length === 2);

  const release = holdRoom(id);
  const changes = server.faults.hold("PUT /v1/conferences/:id/participant", { times: 1 });
  const leaves = server.faults.hold("POST /v1/conferences/:id/leave", { times: 1 });
  const changing = app.do.conferenceManagement.updateConferenceParticipant(id, { microphoneMuted: false });
  const change = await changes.next();
  await app.do.conferences.declineConference(id);
  expect([active()?.id, app.slice(callView).get().conferenceEndChoice]).toEqual([id, id]);
  const leaving = app.do.conferences.leaveConference(id);
  const leave = await leaves.next();
  expect([active(), release.mock.calls.length > 0]).toEqual([undefined, true]);
  change.release();
  await changing;
  leave.release();
  await leaving;
  await until(() => stored(id)?.join_token === "");
  expect([active(), stored(id)?.status]).toEqual([undefined, "ongoing"]);
});

test("whoever was signed out by the server can plan as before after the next sign-in", async () => {
  const { app, server, signIn, sound } = await withConferences();
  // What keeps the calls is there from the first one on.
  await begin(server);
  await until(() => sound() === "incoming");
  const canPlan = async () => {
    await loadPlanningCapabilities(app);
    return app.slice(conferences).get().planningCapabilities.enabled;
  };
  expect(await canPlan()).toBe(true);
  server.revokeSessions(pavel.id);
  await until(() => !currentLogin(app));
  await signIn(pavel.id);
  expect(await canPlan()).toBe(true);
});

test("whoever plans before the spaces have been read waits for them", async () => {
  const { app, page, errorText } = await withConferences();
  app.slice(spaceList).set({ spaces: [] });
  await app.do.conferences.openConferenceCreatePage();
  expect([page(), errorText()]).toEqual([{ type: "conference-planner" }, ""]);
});

test("whoever may not end a meeting for all has left it all the same", async () => {
  const { app, server, errorText } = await withConferences({ person: olga });
  const { id } = await begin(server, marina);
  await until(() =>
    app
      .slice(conferences)
      .get()
      .list.some((each) => each.id === id),
  );
  await app.do.conferences.joinConference(id);
  await app.do.conferences.endConference(id);
  await until(() => server.requests(LEAVE).length === 1);
  expect(errorText()).toBe("Недостаточно прав для этого действия.");
});

test("a password is asked for on the conference's page, where its chat leads", async () => {
  const { app, server, openChat, active, page, errorText } = await withConferences({ person: olga });
  const { id } = await begin(server, marina, { password: "полярный день" });
  await openChat(GROUP);
  await app.do.conferences.startGroupConferenceCall();
  expect([page(), errorText()]).toEqual([{ type: "conference", conferenceId: id }, "Неверный пароль конференции."]);
  await app.do.conferences.joinConference(id, { password: "полярная ночь" });
  expect(errorText()).toBe("Неверный пароль конференции.");
  await app.do.conferences.joinConference(id, { password: "полярный день" });
  expect([active()?.id, page()]).toEqual([id, null]);
});

test("a hang-up that fails once the user is on the way back in does not take them out again", async () => {
  const { app, server, active, stored } = await withConferences();
  const { id } = await begin(server);
  await until(() => stored(id));
  await app.do.conferences.joinConference(id);
  server.faults.drop(LEAVE, { lose: "answer", times: 1 });
  const leaves = server.faults.hold(LEAVE, { times: 1 });
  const leaving = app.do.conferences.leaveConference(id);
  const leave = await leaves.next();
  const readings = server.requests(READ).length;
  const joining = app.do.conferences.joinConference(id);
  await until(() => server.requests(READ).length > readings);
  await new Promise((resolve) => setTimeout(resolve, 100));
  leave.release();
  await Promise.all([leaving, joining]);
  await new Promise((resolve) => setTimeout(resolve, 2500));
  expect([active()?.id, server.requests(LEAVE).length]).toEqual([id, 1]);
});

test("what a lost connection kept back does not put out whoever has left and come in again since", async () => {
  const { app, server, active, stored } = await withConferences();
  const { id } = await begin(server);
  await until(() => stored(id));
  await app.do.conferences.joinConference(id);
  server.sockets.refuse();
  server.sockets.cut();
  await app.do.conferences.leaveConference(id);
  await app.do.conferences.joinConference(id);
  server.sockets.accept();
  await until(() => isConnected(app));
  // Comes after all that was kept back.
  await act(server, marina, `PUT /v1/conferences/${id}/participant`, { microphone_muted: false });
  await until(() => stored(id)?.endpoints?.some((one) => one.user_id === marina.id && !one.microphone_muted));
  expect(active()?.id).toBe(id);
});

test("a hang-up whose answer was lost does not decline the next invitation", async () => {
  const { app, server, stored, ringing } = await withConferences();
  const { id, active_session_id: sessionId } = await begin(server);
  await until(() => stored(id));
  await app.do.conferences.joinConference(id);
  server.faults.drop(LEAVE, { lose: "answer", times: 1 });
  await app.do.conferences.leaveConference(id);
  await server.request(marina.id, `POST /v1/conference-sessions/${sessionId}/invitations`, { user_id: pavel.id });
  await until(() => ringing()?.id === id);
  await new Promise((resolve) => setTimeout(resolve, 2500));
  expect([ringing()?.id, server.requests(LEAVE).length]).toEqual([id, 1]);
});

test.each(["another tab", "a call"])(
  "a meeting that gave way to %s is not entered by a look at its page",
  async (to) => {
    const { app, server, openChat, active, stored } = await withConferences();
    const { id } = await begin(server);
    await until(() => stored(id));
    await openChat(GROUP);
    // The chat's button finds it by itself.
    app.slice(conferences).set({ list: [] });
    const joins = server.faults.hold(JOIN, { times: 1 });
    const starting = app.do.conferences.startGroupConferenceCall();
    const join = await joins.next();
    const call = await server.calls.start(olga.id, pavel.id, "audio");
    if (to === "a call") await app.do.calls.answerCall(call.id, false);
    join.release();
    await starting;
    if (to === "a call") await app.do.calls.leaveCall(call.id);
    else hideConferenceRoom(app, id);
    await app.do.conferences.openConferenceById(id);
    app.hurryEffects();
    await new Promise((resolve) => setTimeout(resolve, 100));
    expect([active(), server.requests(JOIN).length]).toEqual([undefined, 1]);
  },
);

test.each(["waits", "goes elsewhere", "joins from the list", "answers a call"])(
  "a meeting begun with the planner has its organiser in it, unless another call has: she %s",
  async (what) => {
    const { app, server, active, page, stored } = await withConferences();
    const planner = { type: "conference-planner" } as const;
    app.do.navigation.openDetailsPanel(planner);
    const entry = beginEntry(app);
    const { conference } = await apiStartChatConference(currentLogin(app)?.accessToken ?? "", GROUP, {});
    if (what !== "waits") app.do.navigation.closeDetailsPanel();
    if (what === "joins from the list") {
      await until(() => stored(conference.id));
      await app.do.conferences.joinConference(conference.id);
    }
    const call = await server.calls.start(marina.id, pavel.id, "audio");
    if (what === "answers a call") await app.do.calls.answerCall(call.id, false);
    await app.do.conferences.completeConferenceCreate(conference, planner, entry);

    const isOut = what === "answers a call";
    expect([active()?.id, page()]).toEqual([isOut ? undefined : conference.id, null]);
    expect(server.requests(LEAVE)).toHaveLength(isOut ? 1 : 0);
    // Beside what is looked at by now.
    expect(app.slice(calls).get()).toMatchObject({
      activeCallId: isOut ? call.id : "",
      callMinimized: what === "goes elsewhere",
    });
  },
);

test("a chat's button opens the planner though the chat has a plan that is known here", async () => {
  const { app, server, openChat, page, stored } = await withConferences();
  const { id } = await act(server, anna, "POST /v1/conferences", {
    title: "Смотр",
    chat_conversation_id: CHATS.duty.id,
    planned_start_at: new Date(Date.now() + 3_600_000).toISOString(),
  });
  await openChat(CHATS.duty.id);
  await refreshConferencesThrottled(app);
  expect(stored(id)?.status).toBe("planned");
  await app.do.conferences.startGroupConferenceCall();
  expect(page()).toMatchObject({ type: "conference-planner", chatId: CHATS.duty.id });
});

test("the page of a planned meeting keeps it while the connection is away", async () => {
  const { app, server } = await withConferences();
  const list = () => app.slice(conferences).get().list;
  await refreshConferencesThrottled(app);
  const plan = list().find(({ planning }) => planning?.invited);
  const occurrenceId = plan?.planning?.next_occurrence?.id ?? "";
  app.do.navigation.openDetailsPanel({ type: "conference-occurrence", occurrenceId });
  server.faults.drop(LIST);
  await refreshConferencesThrottled(app);
  expect(list()).toContain(plan);
});

test("whoever mutes themselves out of the server's reach has not failed", async () => {
  const { app, server, openChat, active, errorText } = await withConferences();
  await openChat(GROUP);
  await app.do.conferences.startGroupConferenceCall();
  server.faults.drop("PUT /v1/conferences/:id/participant", { times: 1 });
  await app.do.conferenceManagement.updateConferenceParticipant(active()?.id ?? "", { microphoneMuted: true });
  expect(errorText()).toBe("");
});

test("a double press records a meeting once, and takes an older error away", async () => {
  const { app, server, openChat, active, errorText } = await withConferences();
  await openChat(GROUP);
  await app.do.conferences.startGroupConferenceCall();
  app.do.status.setErrorText("Нет связи");
  const { id = "" } = active() ?? {};
  await Promise.all([1, 2].map(() => app.do.conferenceManagement.toggleConferenceRecording(id)));
  expect([active()?.recording_status, errorText()]).toEqual(["recording", ""]);
  expect(server.requests("POST /v1/conferences/:id/recordings/start")).toHaveLength(1);

  const recorded = active();
  if (recorded) storeConference(app, { ...recorded, recording_status: "" });
  await app.do.conferenceManagement.toggleConferenceRecording(id);
  expect(server.requests("POST /v1/conferences/:id/recordings/stop")).toHaveLength(1);
});

test("a start keeps the meetings for the sake of a recording whose transcript is to come, and not for a plan", async () => {
  const { server } = await startServer();
  const { app } = await startClient(server);
  const recording = { id: "recording", status: "posted", chat_message_id: "recap" };
  const listFor = async (more: Partial<Conference>) => {
    const fault = server.faults.prepare(LIST, { conferences: [{ id: "weekly", status: "planned", ...more }] });
    await findConferences(app);
    fault.remove();
    return app.slice(conferences).get().list;
  };
  expect(await listFor({})).toEqual([]);
  expect(await listFor({ recording: { ...recording, transcript_message_id: "transcript" } })).toEqual([]);
  expect(await listFor({ recording })).toHaveLength(1);
});

test("without a socket an invitation is found, though no meeting was known", async () => {
  const { app, server, ringing } = await withConferences();
  await until(() => server.requests(LIST).length === 1);
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  server.sockets.refuse();
  server.sockets.cut();
  await until(() => !isConnected(app));
  const { id } = await begin(server);
  await vi.advanceTimersByTimeAsync(15_000);
  await until(() => ringing()?.id === id);
});

test("of a conference and a call on their way, the one that was chosen last gets the panel", async () => {
  const { app, server, active } = await withConferences();
  const { id } = await begin(server);
  await app.do.conferences.openConferenceById(id);
  const first = await server.calls.start(olga.id, pavel.id, "audio");
  const joins = server.faults.hold(JOIN, { times: 1 });
  const joining = app.do.conferences.joinConference(id);
  const join = await joins.next();
  await app.do.calls.answerCall(first.id, false);
  join.release();
  await joining;
  expect([active(), app.slice(calls).get().activeCallId]).toEqual([undefined, first.id]);
  await until(() => server.requests(LEAVE).length === 1);
  await app.do.calls.leaveCall(first.id);
  app.hurryEffects();

  const second = await server.calls.start(olga.id, pavel.id, "audio");
  const answers = server.faults.hold("POST /v1/calls/:id/answer", { times: 1 });
  const answering = app.do.calls.answerCall(second.id, false);
  const answer = await answers.next();
  await app.do.conferences.joinConference(id);
  answer.release();
  await answering;
  expect([active()?.id, app.slice(calls).get().activeCallId]).toEqual([id, ""]);
  await until(() => server.requests("POST /v1/calls/:id/leave").length === 2);
  // Each for a press: the end of the first call has let nobody in.
  expect(server.requests(JOIN)).toHaveLength(2);
});

test("meetings are back with the connection, and whoever was away too long is told that one goes on without them", async () => {
  const { app, server, openChat, active, stored, errorText } = await withConferences();
  const group = server.createGroup({ title: "Смотр", memberIds: [pavel.id, marina.id] });
  const { id } = await act(server, marina, `POST /v1/conversations/${group.id}/conference/start`);
  await openChat(GROUP);
  await app.do.conferences.startGroupConferenceCall();
  await server.request(olga.id, `POST /v1/conferences/${active()?.id}/join`);
  await until(() => stored(id));
  for (const failsFirst of [true, false]) {
    const loss = server.faults.drop(LIST, { lose: "answer" });
    const readings = server.faults.hold(LIST, { times: 1 });
    void refreshConferencesThrottled(app);
    const reading = await readings.next();
    server.sockets.refuse();
    server.sockets.cut();
    await until(() => !isConnected(app));
    if (failsFirst) {
      reading.release();
      await until(() => app.resource(conferenceLoads).failure);
      expect([active()?.status, stored(id)]).toEqual(["ongoing", undefined]);
    }
    loss.remove();
    server.sockets.accept();
    await until(() => isConnected(app));
    reading.release();
    await refreshConferencesThrottled(app);
    expect(stored(id)?.status).toBe("ongoing");
  }

  server.settings.vanishSeconds = 0;
  server.sockets.cut();
  await until(() => !active());
  expect(errorText()).toBe(`Вы больше не в конференции «${CHATS.launch.title}»`);
});

test("in a conference a call rings beside it, and answering the call leaves the conference", async () => {
  const { app, server, openChat, active, sound, errorText } = await withConferences();
  await openChat(GROUP);
  await app.do.conferences.startGroupConferenceCall();
  const id = active()?.id ?? "";
  await server.request(olga.id, `POST /v1/conferences/${id}/join`);
  const call = await server.calls.start(marina.id, pavel.id, "audio");
  await until(() => sound() === "incoming");
  expect([active()?.id, app.slice(calls).get().activeCallId]).toEqual([id, ""]);

  await app.do.calls.openCall(call.id);
  expect(active()?.id).toBe(id);
  await app.do.calls.declineCall(call.id);

  const second = await server.calls.start(marina.id, pavel.id, "audio");
  await app.do.calls.answerCall(second.id, false);
  expect([active(), app.slice(calls).get().activeCallId]).toEqual([undefined, second.id]);
  const here = async () => (await act(server, olga, `GET /v1/conferences/${id}`)).attendance?.connected_user_ids;
  await expect.poll(here).toEqual([olga.id]);
  expect(errorText()).toBe("");
});

test("no press for another call or meeting takes anybody out of theirs unasked", async () => {
  const { app, server, openChat, active, stored } = await withConferences();
  await openChat(GROUP);
  await app.do.conferences.startGroupConferenceCall();
  const { id } = active() ?? {};
  const call = await server.calls.start(olga.id, pavel.id, "audio");
  const other = await act(server, timur, `POST /v1/conversations/${CHATS.development.id}/conference/start`);
  await until(() => stored(other.id));

  await app.do.conferences.startGroupConferenceCall(GROUP);
  expect(askToConfirm).not.toHaveBeenCalled();
  const questions: (AbortSignal | undefined)[] = [];
  for (const press of [
    () => app.do.calls.answerCall(call.id, false),
    () => app.do.calls.startConversationCall("audio", CHATS.pavelMarina.id),
    () => app.do.conferences.joinConference(other.id),
    () => app.do.conferences.startGroupConferenceCall(CHATS.development.id),
  ]) {
    vi.mocked(askToConfirm).mockClear().mockResolvedValueOnce(false);
    await press();
    expect([active()?.id, vi.mocked(askToConfirm).mock.lastCall?.[0].title]).toEqual([
      id,
      `Выйти из звонка «${CHATS.launch.title}»?`,
    ]);
    questions.push(vi.mocked(askToConfirm).mock.lastCall?.[0].signal);
  }
  // A further press takes the question of the last one away.
  expect(questions.map((signal) => signal?.aborted)).toEqual([true, true, true, false]);
});

test("an invitation falls silent once the user has entered another meeting", async () => {
  const { app, server, openChat, ringing, sound } = await withConferences();
  const group = server.createGroup({ title: "Смотр", memberIds: [pavel.id, marina.id] });
  const { id } = await act(server, marina, `POST /v1/conversations/${group.id}/conference/start`);
  await until(() => ringing()?.id === id && sound() === "incoming");
  await openChat(GROUP);
  await app.do.conferences.startGroupConferenceCall();
  app.hurryEffects();
  expect([ringing()?.id, sound()]).toEqual([id, undefined]);
});

test("an invitation that is to ring for months does not keep the page busy", () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const app = createAppRuntime([{ effects: [ringingConferenceEffect] }]);
  const current_user_invitation_deadline = new Date(Date.now() + 90 * 86_400_000).toISOString();
  const invitation = { current_user_invitation_state: "ringing", current_user_invitation_deadline };
  app.slice(conferences).set({ list: [{ id: "c", status: "ongoing", active_session_id: "s", ...invitation }] });
  app.start();
  app.hurryEffects();
  const armed = vi.spyOn(globalThis, "setTimeout");
  vi.advanceTimersByTime(60_000);
  expect([app.slice(callSigns).get().ringingConference?.id, armed.mock.calls]).toEqual(["c", []]);
  app.stop();
});

test("an invitation is silent in a conversation, and the server hears that it was dismissed", async () => {
  const { app, server, ringing, sound, errorText } = await withConferences();
  const call = await server.calls.start(pavel.id, olga.id, "audio");
  await server.calls.answer(olga.id, { video: false });
  await app.do.calls.openCall(call.id);
  await app.do.calls.answerCall(call.id, false);
  const { id, active_session_id: sessionId } = await begin(server, timur);
  await until(() => ringing()?.id === id);
  expect(sound()).toBeUndefined();

  const first = ringing();
  if (first) await app.do.conferences.dismissConferenceInvite(first);
  expect([ringing(), errorText()]).toEqual([null, ""]);
  await app.do.calls.leaveCall(call.id);
  await until(async () => {
    const roster = await server.request<RosterSnapshot>(timur.id, `GET /v1/conference-sessions/${sessionId}/roster`);
    return roster.participants?.some(({ user_id, status }) => user_id === pavel.id && status === "declined");
  });
});

test("whoever comes or goes while an answer is on its way is not lost with it", async () => {
  const { app, server, stored } = await withConferences();
  const { id } = await begin(server);
  const isThere = (person: { id: string }) =>
    stored(id)?.endpoints?.some(({ user_id, state }) => user_id === person.id && state === "joined") === true;
  await until(() => isThere(marina));
  const entries = server.faults.hold(JOIN, { times: 1 });
  const joining = app.do.conferences.joinConference(id);
  const entry = await entries.next();
  await act(server, timur, `POST /v1/conferences/${id}/join`);
  await until(() => isThere(timur));
  const readings = server.faults.hold(READ);
  entry.release();
  const overtaken = await readings.next();
  await act(server, marina, `POST /v1/conferences/${id}/leave`);
  await until(() => !isThere(marina));
  overtaken.release();
  await joining;
  expect([pavel, timur, marina].map(isThere)).toEqual([true, true, false]);
});

test("a reading that is refused puts nobody out, and an answer without the link loses no guest's way in", async () => {
  const { app, server, openChat, active, errorText } = await withConferences();
  await openChat(GROUP);
  server.faults.refuse(READ, { status: 404, times: 1 });
  await app.do.conferences.startGroupConferenceCall();
  const entered = active();
  await refreshConferenceSnapshot(app, entered?.id ?? "");
  expect([server.requests(READ).length, active()?.status, errorText()]).toEqual([2, "ongoing", ""]);
  if (entered) storeConference(app, { ...entered, join_link_token: "" });
  expect(active()?.join_link_token).toMatch(/./);
});

test("a join that the end of the session has overtaken keeps the same person out of nothing", async () => {
  const { app, server, openChat, signIn, active } = await withConferences();
  await openChat(GROUP);
  const readings = server.faults.hold("GET /v1/conversations/:id/conference", { times: 1 });
  const starting = app.do.conferences.startGroupConferenceCall();
  const reading = await readings.next();
  server.revokeSessions(pavel.id);
  await until(() => !currentLogin(app));
  reading.release();
  await starting;
  await signIn(pavel.id);
  await openChat(GROUP);
  await app.do.conferences.startGroupConferenceCall();
  expect(active()?.status).toBe("ongoing");
});

test("a session that the server ends takes the conference along, with its media", async () => {
  const { app, server, openChat, active } = await withConferences();
  await openChat(GROUP);
  await app.do.conferences.startGroupConferenceCall();
  const release = holdRoom(active()?.id ?? "");
  server.revokeSessions(pavel.id);
  await until(() => release.mock.calls.length > 0);
  expect(app.slice(conferences).get()).toEqual(conferences.initial());
});
