import { expect, onTestFinished, test } from "vitest";
import { CHATS, PEOPLE, SAMPLE_ROOMS } from "../../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../../platform/messenger/sample/groupScripts.ts";
import type { MessengerServer } from "../../../platform/messenger/server.ts";
import type { RoomParticipant } from "../../../shared/rooms/roomRecords.ts";
import { startClient, startServer, until } from "../../conversations/testing/runningClient.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import type { Conference } from "../../records/conference.ts";
import { ConferenceRooms } from "./ConferenceRooms.ts";

const { pavel } = PEOPLE;
const { baikal, ladoga } = SAMPLE_ROOMS;

/** What the room's computer asks. */
async function addComputer(server: MessengerServer, roomId: string) {
  let credential = "";
  const ask = async <Reply>(path: string, body: object): Promise<Reply> => {
    const headers = { "Content-Type": "application/json", Authorization: `Bearer ${credential}` };
    const address = `${server.origin}/v1/room-devices/${path}`;
    return (await fetch(address, { method: "POST", headers, body: JSON.stringify(body) })).json() as Promise<Reply>;
  };
  const enrollment = await ask<{ code: string; credential: string }>("enrollments", {});
  credential = enrollment.credential;
  const { code } = enrollment;
  await server.request(pavel.id, `POST /v1/spaces/${BANK_SPACE_ID}/rooms/${roomId}/enroll`, { code });
  const beat = () => ask<{ participant: RoomParticipant }>("heartbeat", { health_code: "ok" });
  await beat();
  return async (action: "accept" | "leave") => ask("mutations", { ...(await beat()).participant, action });
}

test("whoever invites a room learns what has become of it, and hears nothing of what they did themselves", async () => {
  const { server } = await startServer();
  const answer = await addComputer(server, baikal.id);
  await addComputer(server, ladoga.id);
  const route = `POST /v1/conversations/${CHATS.launch.id}/conference/start`;
  const { conference } = await server.request<{ conference: Conference }>(pavel.id, route);
  const { app } = await startClient(server);
  const list = new ConferenceRooms(app, conference.active_session_id ?? "");
  const close = list.watch();
  onTestFinished(close);
  const notice = () => list.store.getState().notice;
  const invite = async () => {
    await until(() => list.store.getState().participants.length === 0);
    expect(await list.act(baikal.id, "invite")).toBe(true);
    expect(notice()).toBe("Приглашение отправлено.");
  };
  const hear = async (action: "accept" | "leave", news: string) => {
    await answer(action);
    list.refresh();
    await until(() => notice() === news);
  };

  await invite();
  await hear("leave", "Переговорная «Байкал» не приняла приглашение.");
  await invite();
  await hear("accept", "");
  await hear("leave", "Переговорная «Байкал» больше не в конференции.");
  await invite();
  expect(await list.act(baikal.id, "remove", list.store.getState().participants[0])).toBe(true);
  expect(list.store.getState()).toMatchObject({ participants: [], notice: "" });

  // One that has entered takes its time to leave, and the next may be put out meanwhile.
  await invite();
  await hear("accept", "");
  expect(await list.act(ladoga.id, "invite")).toBe(true);
  for (const one of list.store.getState().participants) expect(await list.act(one.room_id, "remove", one)).toBe(true);
  await until(() => {
    list.refresh();
    return list.store.getState().participants.length === 0;
  });
  expect(notice()).toBe("");

  close();
  server.faults.refuse("POST /v1/conference-sessions/:id/rooms", { times: 1, message: "Комната занята." });
  expect(await list.act(baikal.id, "invite")).toBe(false);
  expect(app.slice(statusLine).get().errorText).toBe("Комната занята.");
});
