import { expect, onTestFinished, test } from "vitest";
import { CHATS, PEOPLE, SAMPLE_ROOMS } from "../../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../../platform/messenger/sample/groupScripts.ts";
import type { MessengerServer } from "../../../platform/messenger/server.ts";
import { startClient, startServer, until } from "../../conversations/testing/runningClient.ts";
import type { Conference } from "../../records/conference.ts";
import { ConferenceRooms } from "./ConferenceRooms.ts";

const { pavel } = PEOPLE;
const { baikal } = SAMPLE_ROOMS;

/** A room can be invited once its computer has reported. */
async function addComputer(server: MessengerServer) {
  let credential = "";
  const ask = async <Reply>(path: string, body: object): Promise<Reply> => {
    const headers = { "Content-Type": "application/json", Authorization: `Bearer ${credential}` };
    const address = `${server.origin}/v1/room-devices/${path}`;
    return (await fetch(address, { method: "POST", headers, body: JSON.stringify(body) })).json() as Promise<Reply>;
  };
  const enrollment = await ask<{ code: string; credential: string }>("enrollments", {});
  credential = enrollment.credential;
  const { code } = enrollment;
  await server.request(pavel.id, `POST /v1/spaces/${BANK_SPACE_ID}/rooms/${baikal.id}/enroll`, { code });
  await ask("heartbeat", { health_code: "ok" });
}

test("a room is invited and taken out again, and any refusal reads the same", async () => {
  const { server } = await startServer();
  await addComputer(server);
  const route = `POST /v1/conversations/${CHATS.launch.id}/conference/start`;
  const { conference } = await server.request<{ conference: Conference }>(pavel.id, route);
  const { app } = await startClient(server);
  const list = new ConferenceRooms(app, conference.active_session_id ?? "");
  onTestFinished(list.watch());
  await until(() => list.store.getState().enabled);

  expect(await list.act(baikal.id, "invite")).toBe(true);
  const [invited] = list.store.getState().participants;
  expect(invited).toMatchObject({ room_id: baikal.id, state: "invited" });
  expect(await list.act(baikal.id, "remove", invited)).toBe(true);
  expect(list.store.getState().participants).toEqual([]);

  server.faults.refuse("POST /v1/conference-sessions/:id/rooms", { times: 1, message: "Комната занята." });
  expect(await list.act(baikal.id, "invite")).toBe(false);
  expect(list.store.getState().actionError).toMatch(/^Состояние изменилось или действие недоступно/);
});
