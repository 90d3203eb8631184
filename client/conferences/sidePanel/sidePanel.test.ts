import { expect, onTestFinished, test } from "vitest";
import { CHATS, PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { startClient, startServer, until } from "../../conversations/testing/runningClient.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import type { Conference } from "../../records/conference.ts";
import { RosterReader } from "../roster/RosterReader.ts";
import { openConferenceChat } from "./openConferenceChat.ts";

const { pavel, olga } = PEOPLE;
const INVITE = "POST /v1/conference-sessions/:id/invitations";

test("a call whose answer was lost is made once, however often it is pressed", async () => {
  const { server } = await startServer();
  const route = `POST /v1/conversations/${CHATS.launch.id}/conference/start`;
  const { conference } = await server.request<{ conference: Conference }>(pavel.id, route);
  const sessionId = conference.active_session_id ?? "";
  const { app } = await startClient(server);
  const reader = new RosterReader(app, sessionId);
  const close = reader.watch();
  onTestFinished(close);
  const olgaNow = () => reader.view.getState().roster?.participants?.find(({ user_id }) => user_id === olga.id);
  await until(() => olgaNow()?.status === "ringing");
  await reader.cancel(olga.id, 1);
  expect(olgaNow()).toMatchObject({ status: "cancelled", can_ring: true });

  const fault = server.faults.drop(INVITE, { lose: "answer" });
  const presses = [reader.invite(olga.id, "ring"), reader.invite(olga.id, "ring")];
  expect(await Promise.all(presses)).toEqual([false, false]);
  fault.remove();
  expect(server.requests(INVITE)).toHaveLength(1);
  expect(reader.view.getState().actionError).toMatch(/Нет связи/);
  expect(olgaNow()).toMatchObject({ status: "ringing", invitation_generation: 2 });

  await reader.invite(olga.id, "ring");
  expect(olgaNow()).toMatchObject({ status: "ringing", invitation_generation: 2 });
  const keys = server.requests(INVITE).map(({ body }) => (body as { idempotency_key: string }).idempotency_key);
  expect(new Set(keys).size).toBe(1);

  server.faults.refuse(INVITE);
  const refused = reader.invite(olga.id, "ring");
  close();
  await refused;
  expect(app.slice(statusLine).get().errorText).toBe("Сервер временно недоступен.");
});

test("the chat before the conference's comes back, unless the user has gone elsewhere", async () => {
  const { server } = await startServer();
  const { app, open, openChat } = await startClient(server);
  await openChat(CHATS.pavelMarina.id);
  const bringBack = openConferenceChat(app, CHATS.launch.id);
  expect(open().activeConversationId).toBe(CHATS.launch.id);
  bringBack();
  expect(open().activeConversationId).toBe(CHATS.pavelMarina.id);

  const leaveIt = openConferenceChat(app, CHATS.launch.id);
  // From the list of chats, where it may be pressed too.
  await app.do.opening.openListConversation(CHATS.launch.id);
  leaveIt();
  expect(open().activeConversationId).toBe(CHATS.launch.id);
});
