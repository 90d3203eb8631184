import { expect, test } from "vitest";
import type { ClientServiceRequest, PublicServiceProfile } from "../../../../client/records/clientService.ts";
import type { ConversationSummary, MemberPage, ServiceState } from "../../../../client/records/conversation.ts";
import type { SpaceFolder } from "../../../../client/records/folder.ts";
import type { Message } from "../../../../client/records/message.ts";
import { PEOPLE } from "../../sample/facts.ts";
import { BANK_SPACE_ID } from "../../sample/groupScripts.ts";
import { caller, callerAs, listen, testServer } from "../../testClient.ts";
import { QUEUES, RESOLVED } from "../clientService/sampleQueues.ts";
import { sampleServiceChat } from "./sampleRequests.ts";
import { PRINTER } from "./sampleVisitedSpace.ts";

const { pavel, anna, viktor, ilya, aliya, sergey } = PEOPLE;
const BANK = `/v1/public/spaces/${BANK_SPACE_ID}`;
const GUEST_MESSAGES = `POST ${BANK}/queues/${QUEUES.support.id}/guest-messages`;
const VISITOR = { visitor_id: "0f8e-visitor" };

interface Answer {
  state: ServiceState;
  request?: ClientServiceRequest;
}

async function bank() {
  const server = await testServer();
  const guest = caller(server);
  const chatsOf = async (person: { id: string }) =>
    (await callerAs(server, person)<{ conversations: ConversationSummary[] }>("GET /v1/conversations")).conversations;
  const inFolder = async (person: { id: string }, folderId: string) => {
    const { folders } = await callerAs(
      server,
      person,
    )<{ folders: SpaceFolder[] }>(`GET /v1/spaces/${BANK_SPACE_ID}/folders`);
    return folders.find(({ folder }) => folder.id === folderId)?.conversations?.map(({ title }) => title) ?? [];
  };
  return { server, guest, chatsOf, inFolder };
}

test("a guest's words arrive live in the queue as plain text, and a resolved chat returns with the next ones", async () => {
  const { server, guest, chatsOf, inFolder } = await bank();
  const operator = callerAs(server, anna);
  const { frames, waitFor } = await listen(server, server.mintSession(anna.id).accessToken);
  const name = "<b>Зоя</b>\u0000\n Ким";
  await guest(GUEST_MESSAGES, { ...VISITOR, body: " <img src=x> Где мой перевод? \nЖду", display_name: name });
  await waitFor({ type: "conversation.created", payload: expect.objectContaining({ title: "<b>Зоя</b> Ким" }) });
  const chat = (await chatsOf(anna)).find(({ title }) => title === "<b>Зоя</b> Ким");
  expect(chat).toMatchObject({
    last_message_preview: "<img src=x> Где мой перевод? \nЖду",
    service_state: {
      status: "open",
      queue_folder_id: QUEUES.support.id,
      active_request_count: 1,
      worst_sla_state: "ok",
    },
  });

  const client = server.messages(chat?.id ?? "")[0]?.senderId;
  expect((await operator("POST /v1/conversations/dm", { peer_user_id: client })).http).toBe(403);

  const path = `/v1/client-service/conversations/${chat?.id}`;
  expect((await operator(`POST ${path}/resolve`)).http).toBe(409);
  const { requests } = await operator<{ requests: ClientServiceRequest[] }>(`GET ${path}/requests`);
  expect(requests).toMatchObject([{ title: "<img src=x> Где мой перевод?", status: "open" }]);
  await operator(`POST ${path}/responsibility/accept`);
  await operator(`POST ${path}/requests/${requests[0]?.id}/resolve`);
  frames.length = 0;
  expect(await operator<Answer>(`POST ${path}/resolve`)).toMatchObject({ state: { status: "resolved" } });
  await waitFor({ type: "service_queue.conversation_updated", conversation_id: chat?.id });
  expect(await inFolder(anna, RESOLVED.id)).toContain("<b>Зоя</b> Ким");

  await guest(GUEST_MESSAGES, { ...VISITOR, body: "И ещё вопрос" });
  expect(await inFolder(anna, QUEUES.support.id)).toContain("<b>Зоя</b> Ким");
  expect((await chatsOf(anna)).find(({ id }) => id === chat?.id)?.service_state).toMatchObject({
    status: "open",
    responsible_user_id: anna.id,
    active_request_count: 1,
  });
});

test("nonsense, a flood, a closed line and a hidden profile are refused", async () => {
  const { server, guest } = await bank();
  const cases: [route: string, body: object, status: number][] = [
    [GUEST_MESSAGES, { ...VISITOR, body: "  " }, 400],
    [GUEST_MESSAGES, { ...VISITOR, body: "я".repeat(4001) }, 400],
    [GUEST_MESSAGES, { visitor_id: "../../", body: "x" }, 400],
    [GUEST_MESSAGES.replace(QUEUES.support.id, QUEUES.premium.id), { ...VISITOR, body: "x" }, 404],
  ];
  for (const [route, body, status] of cases) expect((await guest(route, body)).http, route).toBe(status);
  const flood = Array.from({ length: 11 }, () => guest(GUEST_MESSAGES, { ...VISITOR, body: "x" }));
  expect(
    (await Promise.all(flood))
      .map(({ http }) => http)
      .toSorted()
      .slice(-2),
  ).toEqual([200, 429]);

  const profile = await guest<PublicServiceProfile>(`GET ${BANK}/service-profile`);
  expect(profile.entries).toMatchObject([{ title: "Поддержка", call_enabled: true }, { call_enabled: false }]);
  await callerAs(server, pavel)(`PATCH /v1/spaces/${BANK_SPACE_ID}`, { public_service_enabled: false });
  expect((await guest(`GET ${BANK}/service-profile`)).http).toBe(403);
  expect((await guest(GUEST_MESSAGES, { ...VISITOR, body: "x" })).http).toBe(403);
  const preview = `GET /v1/spaces/${BANK_SPACE_ID}/public-service-profile-preview`;
  expect([(await callerAs(server, viktor)(preview)).http, (await callerAs(server, PRINTER)(preview)).http]).toEqual([
    200, 404,
  ]);
});

test("a client knows the service by its line, and nothing of the work on their chat", async () => {
  const { server, chatsOf } = await bank();
  const client = callerAs(server, PRINTER);
  const line = `/v1/client-service/public-spaces/${BANK_SPACE_ID}/queues/${QUEUES.support.id}`;
  const opened = await client<{ conversation: ConversationSummary }>(`POST ${line}/conversation`);
  expect((await chatsOf(anna)).some(({ id }) => id === opened.conversation.id)).toBe(false);
  const sent = await client<{ conversation: ConversationSummary }>(`POST ${line}/messages`, { body: "Добрый день" });
  const path = `/v1/client-service/conversations/${sent.conversation.id}`;
  await callerAs(server, anna)(`POST ${path}/responsibility/accept`);
  const record = (await chatsOf(PRINTER)).find(({ id }) => id === opened.conversation.id);
  expect(record).toMatchObject({ title: "Поддержка", space_title: "Северный банк" });
  expect(record?.service_state?.responsible_name).toBeUndefined();
  expect((await client(`GET ${path}/requests`)).http).toBe(404);

  const operator = callerAs(server, anna);
  await operator(`POST ${path}/resolve`);
  expect((await chatsOf(PRINTER)).find(({ id }) => id === opened.conversation.id)).toMatchObject({
    service_state: { status: "open" },
  });
  const chat = `/v1/conversations/${sent.conversation.id}`;
  const answer = await operator<Message>(`POST ${chat}/messages`, { body: "Здравствуйте" });
  expect(answer.read_recipient_user_ids).toEqual([PRINTER.id]);
  const { members } = await operator<MemberPage>(`GET ${chat}/members`);
  expect(members?.some(({ is_virtual }) => is_virtual)).toBe(false);

  const saved = await client<ConversationSummary>("PUT /v1/conversations/saved");
  const copy = await client<Message>(`POST /v1/conversations/${saved.id}/forwards`, {
    source_conversation_id: sent.conversation.id,
    source_message_id: answer.id,
    client_request_id: "copy",
  });
  expect(copy.forward_preview).toMatchObject({ sender_label: "Поддержка" });
  expect(copy.forward_preview?.sender_id).toBeUndefined();
});

test("who works on a chat follows its queue, and a request of somebody who is gone is free again", async () => {
  const { server, chatsOf } = await bank();
  const { id } = sampleServiceChat("Ирина Лаврова");
  const has = async (person: { id: string }) => (await chatsOf(person)).some((chat) => chat.id === id);
  expect([await has(viktor), await has(ilya)]).toEqual([true, true]);
  const move = { space_folder_id: QUEUES.acquiring.id };
  await callerAs(server, anna)(`POST /v1/client-service/conversations/${id}/queue`, move);
  expect([await has(viktor), await has(ilya), await has(anna)]).toEqual([false, true, false]);
  const byHand = { member_ids: [anna.id] };
  expect((await callerAs(server, pavel)(`POST /v1/conversations/${id}/members`, byHand)).http).toBe(403);
  const settings = { title: "Эквайринг", visibility: "strict_members", member_ids: [viktor.id] };
  await callerAs(server, pavel)(`PATCH /v1/spaces/${BANK_SPACE_ID}/folders/${QUEUES.acquiring.id}`, settings);
  expect([await has(viktor), await has(ilya)]).toEqual([true, false]);

  // The queue may still name them for its new requests.
  await callerAs(server, pavel)(`DELETE /v1/spaces/${BANK_SPACE_ID}/members/${aliya.id}`);
  const moved = sampleServiceChat("Геннадий Рябов");
  const target = { space_folder_id: QUEUES.premium.id };
  await callerAs(server, anna)(`POST /v1/client-service/conversations/${moved.id}/queue`, target);
  const free = (await chatsOf(sergey)).find((chat) => chat.id === moved.id);
  expect(free?.service_state).toMatchObject({ responsible_user_id: "" });

  const annas = sampleServiceChat("Ольга Мирная");
  await callerAs(server, pavel)(`DELETE /v1/spaces/${BANK_SPACE_ID}/folders/${QUEUES.support.id}`);
  const left = (await chatsOf(pavel)).find((chat) => chat.id === annas.id);
  expect(left?.service_state).toMatchObject({ status: "open", responsible_user_id: "" });
});
