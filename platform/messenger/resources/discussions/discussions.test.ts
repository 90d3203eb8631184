import { expect, test } from "vitest";
import type { DiscussionContext } from "../../../../client/core/endpoints/discussions.ts";
import type { ConversationSummary } from "../../../../client/records/conversation.ts";
import type { Message, MessagePage } from "../../../../client/records/message.ts";
import { CHATS, PEOPLE } from "../../sample/facts.ts";
import type { MessengerServer } from "../../server.ts";
import { callerAs, testServer } from "../../testClient.ts";
import { BRANCHES_GROUP, DIGEST_CHANNEL } from "./sampleDiscussions.ts";

const { pavel, marina, aliya, olga, timur, viktor } = PEOPLE;
const CHANNEL = `/v1/conversations/${DIGEST_CHANNEL.id}`;
const GROUP = `/v1/conversations/${BRANCHES_GROUP.id}`;

const idAt = (server: MessengerServer, chatId: string, place: number) => server.messages(chatId).at(place)?.id ?? "";
const discussionPath = (server: MessengerServer, chatId: string, place: number) =>
  `/v1/conversations/${chatId}/messages/${idAt(server, chatId, place)}/discussion`;

test("a view counts once for a person, and reading a channel is no view", async () => {
  const server = await testServer();
  const { id } = server.post(pavel.id, DIGEST_CHANNEL.id, "Новость");
  await server.request(olga.id, `POST ${CHANNEL}/read`);
  const view = (userId: string) => server.request(userId, `POST ${CHANNEL}/message-views`, { message_ids: [id] });
  await view(timur.id);
  await view(timur.id);
  expect(await view(marina.id)).toEqual({ view_counts: { [id]: 2 } });
  expect(await server.request(pavel.id, `GET ${CHANNEL}/messages/${id}/readers`)).toMatchObject({
    readers: [{ user_id: timur.id }, { user_id: marina.id }],
  });
});

test.each([
  ["channel", DIGEST_CHANNEL.title],
  ["sender", pavel.name],
])("a post signed by its %s names the same author when forwarded or found", async (author_mode, sender_label) => {
  const server = await testServer();
  await server.request(pavel.id, `PATCH ${CHANNEL}/channel`, { revision: 1, author_mode });
  const { id } = server.post(pavel.id, DIGEST_CHANNEL.id, "Переучёт");
  const source = { source_conversation_id: DIGEST_CHANNEL.id, source_message_id: id, client_request_id: "one" };
  expect(await server.request(olga.id, "GET /v1/search/messages?q=переучёт")).toMatchObject({
    results: [{ sender_label }],
  });
  expect(await server.request(olga.id, `POST ${GROUP}/forwards`, source)).toMatchObject({
    forward_preview: { sender_label },
  });
});

test("a post keeps its count while comments are off", async () => {
  const server = await testServer();
  await server.request(pavel.id, `PATCH ${CHANNEL}/channel`, { revision: 1, comments_enabled: false });
  const { messages } = await server.request<MessagePage>(olga.id, `GET ${CHANNEL}/messages`);
  expect(messages?.find(({ body }) => body.includes("Выбираем подарок"))?.discussion?.comment_count).toBe(4);
});

test("the threads of a group are quiet for as long as the group", async () => {
  const server = await testServer();
  const id = server.messages(BRANCHES_GROUP.id)[0]?.comments?.id;
  for (const muted of [true, false]) {
    await server.request(olga.id, `PUT ${GROUP}/mute`, { muted });
    const list = "GET /v1/conversations?include_threads=true";
    const { conversations } = await server.request<{ conversations: ConversationSummary[] }>(olga.id, list);
    expect(conversations.find((chat) => chat.id === id)).toMatchObject({ muted });
  }
});

test("who may open, start and rename a discussion", async () => {
  const server = await testServer();
  const thread = `/v1/conversations/${server.messages(BRANCHES_GROUP.id)[0]?.comments?.id}`;
  const title = { title: "Название", revision: 1, client_request_id: "one" };
  const cases: [person: { id: string }, route: string, status: number][] = [
    [viktor, `POST ${discussionPath(server, DIGEST_CHANNEL.id, 0)}`, 404],
    [pavel, `POST ${discussionPath(server, CHATS.news.id, 0)}`, 403],
    [pavel, `POST ${discussionPath(server, CHATS.pavelMarina.id, 0)}`, 403],
    [olga, `POST ${discussionPath(server, BRANCHES_GROUP.id, 0)}`, 409],
    [olga, `POST ${discussionPath(server, BRANCHES_GROUP.id, 2)}`, 200],
    // The same request again.
    [olga, `POST ${discussionPath(server, BRANCHES_GROUP.id, 2)}`, 200],
    [olga, `PATCH ${thread}/discussion`, 403],
    [aliya, `PATCH ${thread}/discussion`, 200],
    [pavel, `PATCH ${thread}/discussion`, 409],
    [aliya, `POST ${thread}/group-actions`, 404],
  ];
  for (const [person, route, status] of cases) {
    expect.soft((await callerAs(server, person)(route, title)).http, route).toBe(status);
  }
  expect(server.messages(BRANCHES_GROUP.id)[2]?.comments?.messages).toMatchObject([{ body: "Заголовок: Название" }]);
});

test("threads follow the members of their group, and comments are found only while they are allowed", async () => {
  const server = await testServer();
  async function threadCount() {
    const route = "GET /v1/conversations?include_threads=true";
    const { conversations } = await server.request<{ conversations: ConversationSummary[] }>(viktor.id, route);
    return conversations.filter(({ discussion }) => discussion).length;
  }
  await server.request(aliya.id, `POST ${GROUP}/members`, { member_ids: [viktor.id] });
  expect(await threadCount()).toBe(2);
  await server.request(aliya.id, `DELETE ${GROUP}/members/${viktor.id}`);
  expect(await threadCount()).toBe(0);

  const search = () => server.request(olga.id, "GET /v1/search/messages?q=узором&include_discussions=true");
  const discussion = { parent_message_id: idAt(server, DIGEST_CHANNEL.id, 1), is_thread: false };
  expect(await search()).toMatchObject({ results: [{ discussion }] });
  await server.request(pavel.id, `PATCH ${CHANNEL}/channel`, { revision: 1, comments_enabled: false });
  expect(await search()).toEqual({ results: [] });
});

test("moved messages keep their authors and times, stay read, and move once", async () => {
  const server = await testServer();
  const postId = idAt(server, BRANCHES_GROUP.id, 2);
  const talk = [server.post(olga.id, BRANCHES_GROUP.id, "Ура"), server.post(marina.id, BRANCHES_GROUP.id, "Спасибо")];
  await server.request(aliya.id, `POST ${GROUP}/read`);
  await server.request(aliya.id, `POST ${GROUP}/channel/convert`);
  const body = { message_ids: talk.map(({ id }) => id), source_message_id: postId, client_request_id: "one" };
  const move = (person: { id: string }, more = {}) =>
    callerAs(server, person)(`POST ${GROUP}/messages/move-to-discussion`, { ...body, ...more });

  const targets = await server.request<Message[]>(aliya.id, `POST ${GROUP}/messages/discussion-move-targets`, body);
  expect(targets[0]?.id).toBe(postId);
  const withThread = { message_ids: [idAt(server, BRANCHES_GROUP.id, 1)] };
  const answers = [await move(olga), await move(aliya, withThread), await move(aliya), await move(aliya)];
  expect(answers.map(({ http }) => http)).toEqual([403, 409, 200, 200]);

  const route = `GET ${discussionPath(server, BRANCHES_GROUP.id, -1)}`;
  const { conversation, post } = await server.request<DiscussionContext>(aliya.id, route);
  expect(post).toMatchObject({ id: postId, discussion: { comment_count: 2, unread_count: 0 } });
  const page = await server.request<MessagePage>(aliya.id, `GET /v1/conversations/${conversation.id}/messages`);
  expect(page.messages).toMatchObject(talk.map(({ id, sender_id, created_at }) => ({ id, sender_id, created_at })));
});
