import { expect, test, vi } from "vitest";
import { BRANCHES_GROUP, DIGEST_CHANNEL } from "../../../platform/messenger/resources/discussions/sampleDiscussions.ts";
import { PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { typing } from "../events/conversationActivity.ts";
import { composerText } from "../drafts/composerState.ts";
import { draftRepository, draftStore } from "../drafts/draftStore.ts";
import { findConversation } from "../list/conversationList.ts";
import { outbox } from "../sending/outbox.ts";
import { LIST, startClient, startServer, until } from "../testing/runningClient.ts";
import { discussionsFeature } from "./feature.ts";
import { openDiscussionState } from "./openDiscussionState.ts";

const { pavel, aliya, olga } = PEOPLE;
const CHANNEL = `/v1/conversations/${DIGEST_CHANNEL.id}`;
const OPEN = "POST /v1/conversations/:id/messages/:message/discussion";

async function withDiscussions(personId: string = pavel.id) {
  const { server } = await startServer();
  const ignore = () => {};
  vi.stubGlobal("history", { state: null, pushState: ignore, replaceState: ignore });
  const client = await startClient(server, { personId });
  const { app, open, settled } = client;
  app.add(discussionsFeature);
  const post = server.messages(DIGEST_CHANNEL.id)[1];
  const [postId, commentsId] = [post?.id ?? "", post?.comments?.id ?? ""];
  return {
    ...client,
    server,
    postId,
    commentsId,
    threadId: server.messages(BRANCHES_GROUP.id)[0]?.comments?.id ?? "",
    notice: () => app.slice(statusLine).get().notice?.text,
    shown: () => app.slice(openDiscussionState).get().shownDiscussion,
    async openComments(commentId?: string) {
      app.do.opening.openComments(DIGEST_CHANNEL.id, postId, commentId);
      await until(() => open().activeConversationId === commentsId);
      await settled();
    },
  };
}

test("comments do all that a chat does, and never enter the list", async () => {
  const { app, server, open, list, bodies, send, commentsId, openComments } = await withDiscussions();
  const path = `/v1/conversations/${commentsId}`;
  const record = () => findConversation(app, commentsId);
  await openComments();
  const listLoads = server.requests(LIST).length;

  await server.request(olga.id, `POST ${path}/typing`, { active: true });
  await until(() => app.slice(typing).get().typingByConversation[commentsId]);
  const { id } = server.post(olga.id, commentsId, "Шапку");
  await until(() => record()?.unread_count === 2);
  await app.do.reading.markConversationRead(commentsId, id);
  expect(record()?.unread_count).toBe(0);
  await server.request(olga.id, `PATCH ${path}/messages/${id}`, { body: "Шарф" });
  await until(() => bodies().at(-1) === "Шарф");
  await app.do.messageActions.toggleMessageReaction(commentsId, id, "👍");
  await until(() => open().openWindow.messages.at(-1)?.reactions?.length);
  await app.do.messageActions.setMessagePinned(commentsId, id, true);
  await until(() => record()?.pinned_messages?.length);

  const outage = server.faults.drop("POST /v1/conversations/:id/messages");
  await send("Принято");
  const failed = open().openWindow.messages.at(-1);
  expect(failed?.delivery_status).toBe("failed");
  outage.remove();
  await app.do.sending.resendFailedMessage(failed?.id ?? "");
  await until(() => server.messages(commentsId).at(-1)?.body === "Принято");
  expect(bodies().slice(-2)).toEqual(["Шарф", "Принято"]);

  app.do.drafts.applyComposerSnapshot({ body: "Черновик", mentions: [] });
  await app.do.discussions.returnFromDiscussion();
  expect(composerText(app).body).toBe("");
  await openComments();
  expect(composerText(app).body).toBe("Черновик");
  expect([list().byId.has(commentsId), server.requests(LIST).length]).toEqual([false, listLoads]);
});

test.each([0, 120])("a comment and its mention are counted, also %i posts further up", async (newerPosts) => {
  const { server, open, list, bodies, openChat, postId, commentsId } = await withDiscussions();
  await openChat(DIGEST_CHANNEL.id);
  for (let post = 1; post <= newerPosts; post++) server.post(pavel.id, DIGEST_CHANNEL.id, `Выпуск ${post}`);
  await until(() => bodies().length > newerPosts);
  server.post(olga.id, commentsId, "@Павел, решай", { mentionIds: [pavel.id] });
  await expect
    .poll(() => open().openWindow.messages.find(({ id }) => id === postId)?.discussion, { timeout: 10_000 })
    .toMatchObject({ comment_count: 5, unread_count: 2 });
  await until(() => list().byId.get(DIGEST_CHANNEL.id)?.unread_comment_mentions_count === 2);
});

test("what is said in a thread costs only those a request whom it mentions", async () => {
  const { server, list, threadId, commentsId } = await withDiscussions(aliya.id);
  const counted = () => list().byId.get(DIGEST_CHANNEL.id)?.unread_comment_mentions_count;
  expect(counted()).toBe(0);
  server.post(olga.id, threadId, "Эскиз готов");
  server.post(olga.id, commentsId, "@Алия, решай", { mentionIds: [aliya.id] });
  await until(() => counted() === 1);
  expect(server.requests("GET /v1/conversations/:id/group")).toHaveLength(1);
});

test("a listed thread opens without waiting, follows its events, and is renamed after a conflict", async () => {
  const { app, server, open, list, shown, threadId } = await withDiscussions();
  server.post(olga.id, threadId, "Эскиз готов");
  await until(() => list().byId.get(threadId)?.unread_count === 1);
  app.do.opening.openChatOrDiscussion({ conversationId: threadId });
  expect(open().activeConversationId).toBe(threadId);
  await until(() => shown()?.post?.body.includes("вывеску"));

  const title = () => list().byId.get(threadId)?.title;
  await server.request(aliya.id, `PATCH /v1/conversations/${threadId}/discussion`, { title: "Чужое", revision: 1 });
  await until(() => title() === "Чужое");
  await expect(app.do.discussions.renameOpenDiscussion("Моё", 1)).rejects.toMatchObject({ status: 409 });
  server.sockets.refuse();
  server.sockets.cut();
  server.faults.drop("PATCH /v1/conversations/:id/discussion", { lose: "answer", times: 1 });
  await expect(app.do.discussions.renameOpenDiscussion("Моё", 2)).rejects.toThrow();
  await app.do.discussions.renameOpenDiscussion("Моё", 2);
  expect(title()).toBe("Моё");
});

test("a thread whose creation got no answer is made once", async () => {
  const { app, server, list } = await withDiscussions();
  const post = server.post(olga.id, BRANCHES_GROUP.id, "Банкомат снова принимает наличные");
  const target = { parentChannelId: BRANCHES_GROUP.id, sourcePostId: post.id };
  const create = () => app.do.discussions.createDiscussion(target, { title: "Банкомат", requestId: "1" });
  server.faults.drop(OPEN, { lose: "answer", times: 1 });
  await expect(create()).rejects.toThrow();
  await create();
  const thread = server.messages(BRANCHES_GROUP.id).at(-1)?.comments;
  expect(list().byId.get(thread?.id ?? "")?.title).toBe("Банкомат");
  expect(thread?.messages.map(({ body }) => body)).toEqual(["Заголовок: Банкомат"]);
});

test("comments that come after the user has gone elsewhere do not open", async () => {
  const { app, server, open, openChat, postId, shown } = await withDiscussions();
  const intent = app.do.navigation.beginNavigationIntent();
  const opening = app.do.discussions.openDiscussion(
    { parentChannelId: DIGEST_CHANNEL.id, sourcePostId: postId },
    intent,
  );
  await openChat(BRANCHES_GROUP.id);
  await opening;
  expect([open().activeConversationId, shown(), server.requests(OPEN).length]).toEqual([BRANCHES_GROUP.id, null, 1]);
});

test("whoever has left hears that a comment was not sent, which no row shows", async () => {
  const { app, server, send, openChat, openComments } = await withDiscussions();
  await openComments();
  const answer = server.faults.hold("POST /v1/conversations/:id/messages", { times: 1 });
  server.faults.refuse("POST /v1/conversations/:id/messages");
  const sent = send("Шапку");
  const held = await answer.next();
  await openChat(BRANCHES_GROUP.id);
  held.release();
  await sent;
  expect(app.slice(statusLine).get().errorText).toContain("Комментарий не отправлен");
});

test.each<[string, route: string, body: object, openId: string, notice: string]>([
  ["its post is deleted", "DELETE /messages/:post", {}, DIGEST_CHANNEL.id, "Комментарии больше недоступны"],
  [
    "comments are switched off",
    "PATCH /channel",
    { revision: 1, comments_enabled: false },
    DIGEST_CHANNEL.id,
    "Комментарии больше недоступны",
  ],
  ["the user is removed", `DELETE /members/${olga.id}`, {}, "", "Канал больше недоступен"],
])("a discussion is left when %s", async (_, route, body, openId, text) => {
  const { app, server, open, notice, shown, postId, commentsId, openComments } = await withDiscussions(olga.id);
  await openComments();
  await discussionsFeature.wake(app);
  await server.request(pavel.id, route.replace(" ", ` ${CHANNEL}`).replace(":post", postId), { ...body });
  await until(() => open().activeConversationId === openId && !shown() && !findConversation(app, commentsId));
  expect(notice()).toBe(text);
});

test("an unsent comment stays with its post when comments are off, which may be switched on again", async () => {
  const { app, server, notice, commentsId, send, openComments } = await withDiscussions(olga.id);
  await openComments();
  await discussionsFeature.wake(app);
  server.faults.drop("POST /v1/conversations/:id/messages", { times: 1 });
  await send("Шапка");
  app.do.drafts.applyComposerSnapshot({ body: "Варежки", mentions: [] });
  await server.request(pavel.id, `PATCH ${CHANNEL}/channel`, { revision: 1, comments_enabled: false });
  await until(() => notice() === "Комментарии больше недоступны");
  const unsent = [...app.resource(outbox).messagesOf(commentsId), ...app.resource(draftStore).draftsOf(commentsId)];
  expect(unsent.map(({ body }) => body)).toEqual(["Шапка", "Варежки"]);
});

test("whoever writes a comment that the device can't store stays with it", async () => {
  const { app, open, commentsId, openComments } = await withDiscussions();
  await openComments();
  const device = app.resource(draftRepository);
  const { putDraft } = device;
  device.putDraft = () => Promise.reject(new Error("Full"));
  app.do.drafts.applyComposerSnapshot({ body: "Варежки", mentions: [] });
  await app.do.discussions.returnFromDiscussion();
  expect(app.slice(statusLine).get().errorText).toMatch(/^Не удалось сохранить черновик комментария/);
  expect(open().activeConversationId).toBe(commentsId);
  device.putDraft = putDraft;
  await app.do.discussions.returnFromDiscussion();
  expect(open().activeConversationId).toBe(DIGEST_CHANNEL.id);
});

test("a link to a deleted comment, or to the comments of a deleted post, says so", async () => {
  const { app, server, open, notice, postId, commentsId } = await withDiscussions();
  const commentId = server.messages(commentsId)[0]?.id ?? "";
  const link = { conversationId: DIGEST_CHANNEL.id, messageId: postId, discussionId: commentsId, commentId };
  await server.request(pavel.id, `DELETE /v1/conversations/${commentsId}/messages/${commentId}`);
  app.do.opening.openMessageLink(link);
  await until(() => notice() === "Комментарий больше недоступен");
  expect(open().activeConversationId).toBe(commentsId);

  app.do.opening.closeConversation();
  await server.request(pavel.id, `DELETE ${CHANNEL}/messages/${postId}`);
  app.do.opening.openMessageLink(link);
  await until(() => app.slice(statusLine).get().errorText.startsWith("Публикация удалена"));
  app.do.opening.openMessageLink({ conversationId: DIGEST_CHANNEL.id, messageId: postId });
  await until(() => notice() === "Публикация больше недоступна");
});
