import { expect, test } from "vitest";
import type { ConversationSummary } from "../../../client/records/conversation.ts";
import type { Message, MessagePage } from "../../../client/records/message.ts";
import { CHATS, PEOPLE } from "../sample/facts.ts";
import type { MessengerServer } from "../server.ts";
import { callerAs, listen, testServer } from "../testClient.ts";

const { pavel, marina, olga, vera } = PEOPLE;
const DIRECT = `/v1/conversations/${CHATS.pavelMarina.id}`;

async function listEntry(server: MessengerServer, userId: string, chatId: string) {
  const list = await server.request<{ conversations: ConversationSummary[] }>(userId, "GET /v1/conversations");
  return list.conversations.find(({ id }) => id === chatId);
}

async function groupWithHistory(history: number, unread = 0) {
  const server = await testServer();
  const { id } = server.createGroup({ title: "Проба", memberIds: [pavel.id, marina.id, olga.id], history, unread });
  const ids = server.messages(id).map((message) => message.id);
  return { server, id, path: `/v1/conversations/${id}`, idOf: (number: number) => ids[number - 1] };
}

test("a send repeated after a lost answer makes one message", async () => {
  const server = await testServer();
  const before = server.messages(CHATS.pavelMarina.id).length;
  const send = (person: { id: string }) =>
    callerAs(server, person)(`POST ${DIRECT}/messages`, { body: "Раз", client_request_id: "same" });

  server.faults.drop("POST /v1/conversations/:id/messages", { lose: "answer", times: 1 });
  await expect(send(pavel)).rejects.toThrow("fetch failed");
  const stored = server.messages(CHATS.pavelMarina.id).at(-1);
  expect(await send(pavel)).toMatchObject({ id: stored?.id, body: "Раз" });
  expect(await send(marina)).toMatchObject({ sender_id: marina.id });
  expect(server.messages(CHATS.pavelMarina.id)).toHaveLength(before + 2);
});

test("history pages skip what is gone and say when there is more", async () => {
  const { server, path, idOf } = await groupWithHistory(10);
  await server.request(pavel.id, `DELETE ${path}/messages/${idOf(7)}`);
  await server.request(pavel.id, `POST ${path}/messages/hide`, { message_ids: [idOf(1)] });

  const cases: [query: string, numbers: number[], more: boolean][] = [
    ["mode=initial", [8, 9, 10], true],
    [`before_id=${idOf(9)}`, [5, 6, 8], true],
    [`before_id=${idOf(7)}`, [4, 5, 6], true],
    [`before_id=${idOf(5)}`, [2, 3, 4], false],
    [`around_message_id=${idOf(6)}`, [5, 6, 8], true],
    [`around_message_id=${idOf(2)}`, [2, 3, 4], false],
    [`around_message_id=${idOf(10)}`, [8, 9, 10], true],
  ];
  for (const [query, numbers, more] of cases) {
    const page = await server.request<MessagePage>(pavel.id, `GET ${path}/messages?limit=3&${query}`);
    expect(
      page.messages?.map(({ id }) => id),
      query,
    ).toEqual(numbers.map(idOf));
    expect(page.next_cursor?.before_id, query).toBe(more ? page.messages?.[0]?.id : undefined);
  }
  await expect(server.request(pavel.id, `GET ${path}/messages?around_message_id=${idOf(7)}`)).rejects.toMatchObject({
    status: 404,
  });
});

test("unread counters follow reading, deleting and the manual mark, and never move back", async () => {
  const { server, id, path, idOf } = await groupWithHistory(6, 4);
  const read = (body: Record<string, unknown>) => server.request(pavel.id, `POST ${path}/read`, body);
  const entry = () => listEntry(server, pavel.id, id);
  const mention = server.post(olga.id, id, "@Павел, глянь", { mentionIds: [pavel.id] });
  expect(await entry()).toMatchObject({ unread_count: 5, oldest_unread_message_id: idOf(3), unread_mentions_count: 1 });

  const state = await read({ last_visible_message_id: idOf(5) });
  expect(state).toMatchObject({ unread_count: 2, oldest_unread_message_id: idOf(6) });
  expect(await read({ last_visible_message_id: idOf(3) })).toEqual(state);

  await server.request(olga.id, `DELETE ${path}/messages/${mention.id}`);
  expect(await entry()).toMatchObject({ unread_count: 1, has_unread_mentions: false, last_message_id: idOf(6) });

  await server.request(pavel.id, `POST ${path}/unread`, { message_id: idOf(4) });
  expect(await entry()).toMatchObject({ unread_count: 3, manually_unread: true, read_at: state.read_at });
  expect(await read({ clear_manual_unread: true })).toMatchObject({ unread_count: 0, manually_unread: false });
});

test("outsiders and members without the right are refused", async () => {
  const server = await testServer();
  const own = server.post(pavel.id, CHATS.pavelMarina.id, "Только для двоих");
  const launch = `/v1/conversations/${CHATS.launch.id}`;
  const forward = { forwarded_from_conversation_id: CHATS.pavelMarina.id, forwarded_from_message_id: own.id };
  const cases: [who: { id: string }, route: string, body: object | undefined, status: number][] = [
    [olga, `GET ${DIRECT}/messages`, undefined, 404],
    [olga, `POST ${DIRECT}/messages`, { body: "x" }, 404],
    [olga, `POST ${launch}/messages`, { body: "x", reply_to_message_id: own.id }, 404],
    [olga, `POST ${launch}/messages`, { body: "x", ...forward }, 404],
    [olga, `POST ${launch}/messages/${own.id}/reactions`, { emoji: "👍" }, 404],
    [olga, `PATCH ${launch}/group`, { title: "x" }, 403],
    [marina, `DELETE ${launch}/members/${pavel.id}`, undefined, 403],
    [marina, `PATCH ${DIRECT}/messages/${own.id}`, { body: "x" }, 403],
    [marina, `DELETE ${DIRECT}/messages/${own.id}`, undefined, 403],
    [pavel, `POST /v1/conversations/${CHATS.news.id}/messages`, { body: "x" }, 403],
    [pavel, `POST ${DIRECT}/messages`, { body: " " }, 400],
  ];
  for (const [who, route, body, status] of cases) {
    expect((await callerAs(server, who)(route, body)).http, route).toBe(status);
  }
  const search = (userId: string) => server.request(userId, "GET /v1/search/messages?q=ДВОИХ");
  expect(await search(marina.id)).toMatchObject({ results: [{ message_id: own.id }] });
  expect(await search(olga.id)).toEqual({ results: [] });
});

test("a text is found and quoted as it was typed", async () => {
  const server = await testServer();
  server.post(marina.id, CHATS.pavelMarina.id, "Пароль a\\_b\\*c");
  const found = await server.request(pavel.id, "GET /v1/search/messages?q=a_b*c");
  expect(found).toMatchObject({ results: [{ snippet: "Пароль a_b*c" }] });
});

test("a document is found by its name, and a word in another ending or between signs", async () => {
  const server = await testServer();
  const form = new FormData();
  form.append("attachments", new File(["x"], "Регламент_выдачи.docx"));
  const sent = await callerAs(server, pavel)<Message>(`POST ${DIRECT}/messages`, form);
  const other = server.post(marina.id, CHATS.pavelMarina.id, "Сравни тарифы");
  for (const [text, id] of [
    ["регламент", sent.id],
    ["тарифам", other.id],
    ['"тарифы",', other.id],
  ]) {
    const found = await server.request(pavel.id, `GET /v1/search/messages?q=${text}`);
    expect(found).toMatchObject({ results: expect.arrayContaining([expect.objectContaining({ message_id: id })]) });
  }
});

test("forms keep mention offsets, and attachments reach members only", async () => {
  const server = await testServer();
  const form = new FormData();
  form.set("body", "Файл:\n@Марина");
  form.set("mentions", JSON.stringify([{ user_id: marina.id, start: 6, end: 13, label: "Марина" }]));
  form.append("attachments", new File(["<script>"], "отчёт.html", { type: "text/html" }));
  const sent = await callerAs(server, pavel)<Message>(`POST ${DIRECT}/messages`, form);
  expect(sent.body.slice(sent.mentions?.[0]?.start, sent.mentions?.[0]?.end)).toBe("@Марина");

  const download = ({ id }: { id: string }) =>
    fetch(`${server.origin}${sent.attachments?.[0]?.url}?access_token=${server.mintSession(id).accessToken}`);
  const file = await download(marina);
  expect([await file.text(), file.headers.get("content-security-policy")]).toEqual([
    "<script>",
    expect.stringContaining("sandbox"),
  ]);
  expect((await download(olga)).status).toBe(404);

  form.delete("attachments");
  form.append("keep_attachment_ids[]", sent.attachments?.[0]?.id ?? "");
  const edit = () => callerAs(server, pavel)<Message>(`PATCH ${DIRECT}/messages/${sent.id}`, form);
  expect((await edit()).attachments).toEqual(sent.attachments);
  form.delete("keep_attachment_ids[]");
  await edit();
  expect((await download(marina)).status).toBe(404);
});

test("a new direct chat reaches the peer with its first message, which is counted once", async () => {
  const server = await testServer();
  const peer = await listen(server, server.mintSession(olga.id).accessToken);
  const chat = await server.request<ConversationSummary>(marina.id, "POST /v1/conversations/dm", {
    peer_user_id: olga.id,
  });
  expect(await listEntry(server, olga.id, chat.id)).toBeUndefined();

  server.post(marina.id, chat.id, "Привет");
  await peer.waitFor({ type: "conversation.created" });
  expect(peer.frames).toMatchObject([
    { type: "message.created", payload: { is_own: false } },
    { type: "conversation.created", payload: { unread_count: 1, title: marina.name } },
  ]);
});

test("a reconnect replays what followed the last event, apart from typing", async () => {
  const server = await testServer();
  const { accessToken } = server.mintSession(pavel.id);
  const type = () => server.request(marina.id, `POST ${DIRECT}/typing`, { active: true });
  const first = await listen(server, accessToken);
  server.post(marina.id, CHATS.pavelMarina.id, "до");
  await type();
  await first.waitFor({ type: "typing.updated" });

  server.sockets.cut();
  await type();
  server.post(marina.id, CHATS.pavelMarina.id, "между");
  const second = await listen(server, accessToken, first.frames.at(-1)?.event_id);
  server.post(marina.id, CHATS.pavelMarina.id, "после");
  await expect
    .poll(() => second.frames.map(({ payload, replayed }) => [payload.body, replayed]), { timeout: 10_000 })
    .toEqual([
      ["между", true],
      ["после", undefined],
    ]);
});

test("made-up people read, type or stream, and answer, but not for someone who is connected", async () => {
  const server = await testServer({ answers: true, answerPace: 0 });
  const { frames, waitFor } = await listen(server, server.mintSession(pavel.id).accessToken);
  const stagesUntilAnswer = async (chatId: string, sender: { id: string }) => {
    frames.length = 0;
    server.post(pavel.id, chatId, "Привет! Что с пилотом?");
    await waitFor({ type: "message.created", payload: expect.objectContaining({ sender_id: sender.id }) });
    return [...new Set(frames.map(({ type }) => type))].join(" ");
  };
  expect(await stagesUntilAnswer(CHATS.pavelMarina.id, marina)).toBe(
    "message.created conversation.read_updated typing.updated",
  );

  await listen(server, server.mintSession(marina.id).accessToken);
  const unanswered = server.post(pavel.id, CHATS.pavelMarina.id, "Ты тут?");
  expect(await stagesUntilAnswer(CHATS.assistant.id, vera)).toMatch(/stream.started .*stream.delta .*stream.completed/);
  const answer = server.messages(CHATS.assistant.id).at(-1);
  expect(frames.find(({ type }) => type === "message.stream.completed")?.payload).toMatchObject({
    final_message_id: answer?.id,
    accumulated_content: answer?.body,
  });
  expect(server.messages(CHATS.pavelMarina.id).at(-1)?.id).toBe(unanswered.id);
});
