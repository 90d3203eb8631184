import { expect, test } from "vitest";
import type { Conference } from "../../../../client/records/conference.ts";
import type { RosterSnapshot } from "../../../../client/records/conferenceSession.ts";
import { CHATS, PEOPLE } from "../../sample/facts.ts";
import type { MessengerServer } from "../../server.ts";
import { caller, listen, testServer } from "../../testClient.ts";

const { pavel, marina, olga, denis, timur } = PEOPLE;

/** One signed-in device with its socket. */
async function device(server: MessengerServer, person: { id: string }) {
  const { accessToken } = server.mintSession(person.id);
  const ask = caller(server, accessToken)<{ conference: Conference; code?: string }>;
  const socket = await listen(server, accessToken);
  return {
    ...socket,
    ask,
    join: ({ id }: Conference, body: object = {}) => ask(`POST /v1/conferences/${id}/join`, body),
    read: async ({ id }: Conference) => (await ask(`GET /v1/conferences/${id}`)).conference,
    hears: (type: string, payload: object) => socket.waitFor({ type, payload: expect.objectContaining(payload) }),
  };
}

/** Павел calls in the group of the launch, where Ольга is a member too. */
async function groupCall() {
  const server = await testServer({ answersCalls: false });
  const his = await device(server, pavel);
  const started = await his.ask(`POST /v1/conversations/${CHATS.launch.id}/conference/start`);
  return { server, his, conference: started.conference };
}

test("a call in a group rings for its members, and only a device that came in has a key", async () => {
  const server = await testServer({ answersCalls: false });
  const [his, hisOther, hers] = [await device(server, pavel), await device(server, pavel), await device(server, olga)];
  const { conference } = await his.ask(`POST /v1/conversations/${CHATS.launch.id}/conference/start`);
  expect(conference).toMatchObject({ status: "ongoing", reusable: true, can_end_call: true });
  expect(conference.join_token).not.toBe("");
  await hers.waitFor({
    type: "conference.invite",
    payload: expect.objectContaining({
      session: expect.objectContaining({ id: conference.active_session_id, current_user_invitation_state: "ringing" }),
    }),
  });

  const hersNow = (await hers.join(conference, { session_id: conference.active_session_id })).conference;
  expect(hersNow).toMatchObject({ current_user_invitation_state: "answered", can_end_call: false });
  await his.hears("conference.attendance_changed", { session_id: conference.active_session_id });
  expect((await his.read(conference)).attendance?.connected_user_ids).toEqual([pavel.id, olga.id]);
  expect((await hisOther.read(conference)).join_token).toBeFalsy();
  expect(JSON.stringify(hisOther.frames)).not.toContain(conference.join_token);

  expect((await hers.ask(`POST /v1/conferences/${conference.id}/end`)).http).toBe(403);
  await hers.ask(`POST /v1/conferences/${conference.id}/leave`);
  await his.ask(`POST /v1/conferences/${conference.id}/end`);
  await hers.hears("conference.ended", { status: "finished", join_token: "", active_session_id: "" });
  const again = await hers.ask(`POST /v1/conversations/${CHATS.launch.id}/conference/start`, { title: "Макет карты" });
  expect([conference.title, again.conference.title]).toEqual([CHATS.launch.title, "Макет карты"]);
  expect(again.conference.id).toBe(conference.id);
  expect(again.conference.active_session_id).not.toBe(conference.active_session_id);
});

test("a guest with the link waits at the door, and gets nothing of the meeting before", async () => {
  const server = await testServer({ answersCalls: false });
  const his = await device(server, pavel);
  const group = server.createGroup({ title: "Смотр", memberIds: [pavel.id, marina.id] });
  const { conference: review } = await his.ask(`POST /v1/conversations/${group.id}/conference/start`, {
    password: "полярный день",
  });
  const guest = await device(server, denis);
  const link = { join_link_token: review.join_link_token };
  expect((await guest.join(review)).http).toBe(404);
  expect((await guest.join(review, link)).code).toBe("conference_password_invalid");
  const waiting = await guest.join(review, { ...link, password: "полярный день" });
  expect(waiting.conference).toMatchObject({
    current_user_join_state: "pending_approval",
    participants: [],
    endpoints: [],
    chat_conversation_id: "",
  });
  expect(waiting.conference.join_token).toBeFalsy();
  const { conferences } = (await guest.ask("GET /v1/conferences")) as unknown as { conferences: Conference[] };
  expect(conferences).toContainEqual(expect.objectContaining({ id: review.id, participants: [] }));
  await his.hears("conference.updated", { pending_join_requests: [expect.objectContaining({ user_id: denis.id })] });

  const door = `PUT /v1/conferences/${review.id}/join-requests/${denis.id}`;
  expect((await guest.ask(door, { approve: true })).http).toBe(403);
  await his.ask(door, { approve: true });
  await guest.hears("conference.updated", { current_user_join_state: "approved" });
  const inside = await guest.join(review);
  expect(inside.conference.join_token).not.toBe("");
  expect(inside.conference.chat_conversation?.title).toBe("Смотр");

  await his.ask(`DELETE /v1/conversations/${group.id}/members/${denis.id}`);
  await expect.poll(async () => (await his.read(review)).attendance?.connected_user_ids).toEqual([pavel.id]);
  expect((await guest.ask(`GET /v1/conferences/${review.id}`)).http).toBe(404);

  const refused = await device(server, timur);
  await refused.join(review, { ...link, password: "полярный день" });
  await his.ask(`PUT /v1/conferences/${review.id}/join-requests/${timur.id}`, { approve: false });
  expect(await refused.read(review)).toMatchObject({ current_user_join_state: "rejected", endpoints: [] });
  expect((await refused.join(review, link)).code).toBe("conference_join_rejected");
});

test("one device is in one meeting at a time, and an old session id leads nowhere", async () => {
  const { server, his, conference } = await groupCall();
  const hers = await device(server, olga);
  await hers.join(conference);
  const { conference: second } = await his.ask(`POST /v1/conversations/${CHATS.duty.id}/conference/start`);
  const first = await hers.read(conference);
  expect(first).toMatchObject({ status: "ongoing", attendance: { connected_user_ids: [olga.id] } });
  const stale = await his.join(second, { session_id: conference.active_session_id });
  expect(stale).toMatchObject({ http: 409, code: "conference_session_mismatch" });
});

test("an invitation is renewed under a higher generation, and a late answer to the old one changes nothing", async () => {
  const { server, his, conference } = await groupCall();
  const hers = await device(server, olga);
  const session = `/v1/conference-sessions/${conference.active_session_id}`;
  const rosterOf = async () => (await his.ask(`GET ${session}/roster`)) as unknown as RosterSnapshot;
  const olgaIn = ({ participants = [] }: RosterSnapshot) => participants.find(({ user_id }) => user_id === olga.id);
  expect(olgaIn(await rosterOf())).toMatchObject({ status: "ringing", invitation_generation: 1, can_cancel: true });

  await his.ask(`POST ${session}/invitations/cancel`, { user_id: olga.id, invitation_generation: 1 });
  await hers.waitFor({
    type: "conference.invite.resolved",
    payload: expect.objectContaining({
      resolution: expect.objectContaining({ invitation_generation: 1, reason: "cancelled" }),
    }),
  });
  const ring = { user_id: olga.id, mode: "ring", idempotency_key: "1" };
  await his.ask(`POST ${session}/invitations`, ring);
  await his.ask(`POST ${session}/invitations`, ring);
  await hers.ask(`POST ${session}/dismiss`, { invitation_generation: 1 });
  expect(olgaIn(await rosterOf())).toMatchObject({ status: "ringing", invitation_generation: 2 });
  await hers.ask(`POST ${session}/dismiss`, { invitation_generation: 2 });
  expect(olgaIn(await rosterOf())).toMatchObject({ status: "declined", can_ring: false, retry_at: expect.any(String) });
  expect((await his.ask(`POST ${session}/invitations`, { ...ring, idempotency_key: "2" })).http).toBe(429);
});

test("calls that nobody answers stop, and a meeting that everybody has left is over", async () => {
  const server = await testServer({ answersCalls: false, ringSeconds: 0.2 });
  const [his, hers] = [await device(server, pavel), await device(server, olga)];
  const { conference } = await his.ask(`POST /v1/conversations/${CHATS.launch.id}/conference/start`);
  await hers.hears("conference.updated", { current_user_invitation_state: "unanswered" });
  await his.ask(`POST /v1/conferences/${conference.id}/leave`);
  await his.hears("conference.ended", { id: conference.id });
  const { history } = (await his.ask("GET /v1/conferences")) as unknown as { history: object[] };
  expect(history[0]).toMatchObject({ id: conference.active_session_id, participant_count: 1, status: "finished" });
});

test("colleagues hold a meeting, let a guest wait at its door, and come when a group is called", async () => {
  const server = await testServer({ answersCalls: true, answerPace: 0.01 });
  const his = await device(server, pavel);
  const chat = (title: { id: string }) => `/v1/conversations/${title.id}/conference`;
  const standup = (await his.ask(`GET ${chat(CHATS.development)}`)).conference;
  expect(standup).toMatchObject({ status: "ongoing", current_user_invitation_state: "" });
  expect(standup.attendance?.connected_user_ids).toHaveLength(4);
  const [guest] = standup.pending_join_requests ?? [];
  await his.ask(`PUT /v1/conferences/${standup.id}/join-requests/${guest?.user_id}`, { approve: true });
  await expect.poll(async () => (await his.read(standup)).attendance?.connected_user_ids).toContain(guest?.user_id);

  const { conference } = await his.ask(`POST ${chat(CHATS.launch)}/start`);
  await expect.poll(async () => (await his.read(conference)).attendance?.connected_user_ids).toContain(marina.id);
  expect((await his.read(conference)).attendance?.connected_user_ids).not.toContain(olga.id);
  await device(server, marina);
  await expect.poll(async () => (await his.read(conference)).attendance?.connected_user_ids).not.toContain(marina.id);
  await his.ask(`POST /v1/conferences/${conference.id}/leave`);
  await his.hears("conference.ended", { id: conference.id });
  expect((await his.read(standup)).status).toBe("ongoing");
});
