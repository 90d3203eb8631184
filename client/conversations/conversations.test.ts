import { describe, expect, test, vi } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import type { ConversationSummary } from "../records/conversation.ts";
import type { Message } from "../records/message.ts";
import { assistantStreams, typing } from "./events/conversationActivity.ts";
import { mergeStreamMessages } from "./events/streamMessages.ts";
import { deferredWrites } from "./deferredWrite.ts";
import { threadInitialHistoryState } from "./history/openConversation.ts";
import { lendViewport } from "./history/threadViewport.ts";
import { conversationList } from "./list/conversationList.ts";
import { totalUnread } from "./list/listViews.ts";
import { isConnected } from "../session/login.ts";
import { mentionState } from "./mentions/mentionState.ts";
import { buildOptimisticMessage } from "./messages/optimisticMessages.ts";
import { message } from "./testing/sampleRecords.ts";
import { HISTORY, LIST, numbered, startClient, until, withGroup, testOfWebStorage } from "./testing/runningClient.ts";

const { pavel, marina } = PEOPLE;
const DIRECT = CHATS.pavelMarina.id;

describe("opening a chat", () => {
  test("a cached chat shows in the same task, with what arrived meanwhile, and its refresh redraws nothing", async () => {
    const { app, id, open, openChat, bodies, post, entry, settled } = await withGroup(3);
    await openChat(id);
    await openChat(DIRECT);
    const arrived = post("Новое");
    await until(() => entry()?.unread_count === 1);

    app.do.opening.selectConversation(id);
    const shown = open().openWindow.messages;
    expect(bodies()).toEqual([...numbered(1, 3), "Новое"]);
    expect(open()).toMatchObject({ presentationReady: true, scrollTarget: { kind: "unread", messageId: arrived.id } });
    await settled();
    expect(open().openWindow.messages).toBe(shown);
  });

  test("a slow page undoes neither what happened meanwhile nor a later click", async () => {
    const { app, server, id, idOf, open, bodies, post, entry, settled, openChat } = await withGroup(3);
    const held = server.faults.hold(HISTORY, { times: 2 });
    app.do.opening.selectConversation(DIRECT);
    const overtaken = await held.next();
    app.do.opening.selectConversation(id);
    const slow = await held.next();
    await server.request(pavel.id, `DELETE /v1/conversations/${id}/messages/${idOf(1)}`);
    await server.request(marina.id, `POST /v1/conversations/${id}/messages/${idOf(2)}/reactions`, { emoji: "👍" });
    post("Новое");
    await until(() => entry()?.last_message_preview === "Новое" && open().showLoadingSkeleton);
    slow.release();
    overtaken.release();
    await settled();
    expect(bodies()).toEqual([...numbered(2, 3), "Новое"]);
    expect(open().openWindow.messages[0]?.reactions).toMatchObject([{ emoji: "👍" }]);
    await openChat(DIRECT);
    expect(bodies()).not.toContain("Новое");
  });

  test("a click takes over the load that the resting pointer began", async () => {
    const { app, server, id, bodies, settled } = await withGroup(3, 2);
    const held = server.faults.hold(HISTORY, { times: 1 });
    app.do.prefetch.schedulePrefetchConversation(DIRECT);
    app.do.prefetch.schedulePrefetchConversation(id);
    const page = await held.next();
    app.do.opening.selectConversation(id);
    page.release();
    await settled();
    expect([bodies(), server.requests(HISTORY).length]).toEqual([numbered(1, 3), 1]);
  });

  test("a refused first load says so, and the retry still goes to the first unread message", async () => {
    const { app, server, id, idOf, open, openChat, errorText } = await withGroup(5, 2);
    server.faults.refuse(HISTORY, { status: 500, message: "Сбой", times: 1 });
    await openChat(id);
    expect([threadInitialHistoryState(open()), errorText()]).toEqual(["error", expect.stringMatching(/[а-я]/)]);
    await app.do.history.reloadConversationHistory();
    expect([threadInitialHistoryState(open()), open().scrollTarget?.messageId]).toEqual(["ready", idOf(4)]);
  });

  test("a link leads to a message that isn't loaded; one to an unknown chat says so", async () => {
    const { app, id, idOf, open, bodies, settled, errorText } = await withGroup(300);
    app.do.navigation.beginMessageNavigation(id, idOf(20));
    await until(() => bodies().includes("Сообщение 20"));
    expect(open()).toMatchObject({ focusMessageId: idOf(20), hasNewerHistory: true });

    app.do.history.focusMessage("deleted");
    await settled();
    expect([open().focusMessageId, bodies().at(-1)]).toEqual(["", "Сообщение 300"]);

    app.do.navigation.beginMessageNavigation("unknown", "");
    await until(errorText);
    expect([errorText(), open().activeConversationId]).toEqual(["Не удалось открыть чат по ссылке", id]);
  });

  test("a place that is not on this device is waited for under the skeleton, not before an empty canvas", async () => {
    const { app, server, id, idOf, open, openChat, bodies, settled } = await withGroup(300);
    const waitFor = async (targetMessageId?: string) => {
      const held = server.faults.hold(HISTORY, { times: 1 });
      app.do.opening.selectConversation(id, { targetMessageId });
      await until(() => open().showLoadingSkeleton);
      (await held.next()).release();
      await settled();
    };
    await openChat(id);
    await waitFor(idOf(20));
    app.do.history.acknowledgeFocusMessage();
    await waitFor();
    expect(bodies().at(-1)).toBe("Сообщение 300");
    await openChat(DIRECT);
    await waitFor(idOf(20));
    expect(open()).toMatchObject({ focusMessageId: idOf(20), showLoadingSkeleton: false });
  });

  test("a direct chat that answers after another click is listed, but not opened", async () => {
    const { app, id, open, list } = await withGroup(1);
    app.do.opening.removeConversationLocally(DIRECT);
    const opening = app.do.opening.openDirectChat(marina.id);
    app.do.opening.selectConversation(id);
    expect([await opening, open().activeConversationId, list().byId.has(DIRECT)]).toEqual([false, id, true]);
  });
});

describe("a long history", () => {
  test("older pages load to the start, after a failure too, and a refresh keeps them", async () => {
    const { app, server, id, open, openChat, bodies } = await withGroup(250);
    await openChat(id);
    server.faults.drop(HISTORY, { times: 1 });
    await app.do.paging.loadOlderMessages();
    expect(open().historyLoadError).toBe("Не удалось загрузить предыдущие сообщения");
    await Promise.all([app.do.paging.loadOlderMessages(), app.do.paging.loadOlderMessages()]);
    expect([bodies(), open().historyLoadError]).toEqual([numbered(51, 250), ""]);
    await app.do.paging.loadOlderMessages();
    await app.do.history.refreshConversationMessages();
    expect([bodies(), open().openWindow.cursor]).toEqual([numbered(1, 250), null]);
  });

  test("with more unread than a page, nothing is appended behind the gap, and reading on closes it", async () => {
    const { app, id, idOf, open, openChat, bodies, post, entry } = await withGroup(300, 200);
    await openChat(id);
    post("Сообщение 301");
    await until(() => entry()?.unread_count === 201);
    await app.do.history.refreshConversationMessages();
    expect([open().scrollTarget?.messageId, bodies().at(-1)]).toEqual([idOf(101), "Сообщение 151"]);

    while (open().hasNewerHistory) await app.do.paging.loadNewerMessages();
    post("Сообщение 302");
    await expect.poll(bodies).toEqual(numbered(52, 302));
  });

  test("writing while far from the end goes to the end, and the two confirmations leave one message", async () => {
    const { app, server, id, open, openChat, bodies, settled } = await withGroup(300, 200);
    await openChat(id);
    const copy = buildOptimisticMessage(pavel, id, { clientRequestId: "r1", body: "Сообщение 301" });
    const pending = app.do.messages.showOptimisticMessage({ ...copy, created_at: "2001-01-01T00:00:00.000Z" });
    await settled();
    expect([bodies(), open().scrollTarget?.kind]).toEqual([numbered(201, 301), "bottom"]);

    const body = { body: copy.body, client_request_id: "r1" };
    const answer = (await server.request(pavel.id, `POST /v1/conversations/${id}/messages`, body)) as Message;
    await until(() => pending?.confirmed);
    app.do.messages.applySentMessage(answer);
    expect([bodies(), open().openWindow.messages.at(-1)?.id]).toEqual([numbered(201, 301), answer.id]);
  });
});

describe("reading", () => {
  test("a late acknowledgement doesn't hide a newer message, and a chat marked unread stays so until it is opened", async () => {
    const { app, server, id, idOf, openChat, post, entry } = await withGroup(3, 2);
    const others = totalUnread(app).total - 2;
    const held = server.faults.hold("POST /v1/conversations/:id/read", { times: 1 });
    const acknowledged = app.do.reading.markConversationRead(id, idOf(3));
    const answer = await held.next();
    const newer = post("Новое");
    await until(() => entry()?.last_message_id === newer.id);
    answer.release();
    await acknowledged;
    expect(totalUnread(app).total - others).toBe(1);

    await app.do.reading.markChatUnread(id);
    await app.do.reading.markConversationRead(id, newer.id);
    expect(entry()).toMatchObject({ manually_unread: true, unread_count: 1 });
    await openChat(id);
    await expect.poll(entry).toMatchObject({ manually_unread: false, unread_count: 0 });
  });

  test("a chat marked unread counts what comes, and opening it reads none of what is still to be read", async () => {
    const { app, id, open, openChat, post, entry } = await withGroup(3);
    await app.do.reading.markChatUnread(id);
    const [first, , last] = [post("Раз"), post("Два"), post("Три")];
    await until(() => entry()?.last_message_id === last.id);
    expect(entry()?.unread_count).toBe(3);
    await openChat(id);
    expect(open().scrollTarget).toMatchObject({ kind: "unread", messageId: first.id });
    await expect.poll(entry).toMatchObject({ manually_unread: false, unread_count: 2 });
  });

  test("what was read without a connection is told once there is one, or once another reading gets through", async () => {
    const { app, server, id, idOf, entry } = await withGroup(3, 2);
    server.faults.refuse("POST /v1/conversations/:id/read", { times: 1 });
    await app.do.reading.markConversationRead(id, idOf(2));
    await app.do.reading.markConversationRead(DIRECT);
    await until(() => entry()?.unread_count === 1);

    server.goOffline();
    await until(() => !isConnected(app));
    await app.do.reading.markConversationRead(id, idOf(3));
    server.goOnline();
    app.do.realtime.reconnectRealtimeNow();
    await until(() => entry()?.unread_count === 0);
  });

  test("what comes under the reader's eyes is never counted, and the server hears of it; what they miss is", async () => {
    const { app, server, id, idOf, open, openChat, post, entry } = await withGroup(3);
    await openChat(id);
    let isReaderAtEnd = () => true;
    const reader = { isThreadInSight: () => true, isReaderAtEnd: () => isReaderAtEnd() };
    lendViewport(app, open().openWindow.generation, () => null, reader);
    const shownCounts = new Set<number | undefined>();
    app.slice(conversationList).store.subscribe(() => shownCounts.add(entry()?.unread_count));
    server.faults.refuse("POST /v1/conversations/:id/read", { status: 403, times: 1 });
    const { mock } = vi.spyOn(app.do.reading, "markConversationRead");
    post("Первое");
    await until(() => mock.settledResults[0]?.type === "fulfilled");
    // The server's own count, in which the message still is, comes with this.
    await server.request(marina.id, `POST /v1/conversations/${id}/messages/${idOf(1)}/pin`);
    const unreadOnServer = async () => {
      const { conversations } = await server.request<{ conversations: ConversationSummary[] }>(pavel.id, LIST);
      return conversations.find((chat) => chat.id === id)?.unread_count;
    };
    await expect.poll(unreadOnServer).toBe(0);
    expect([...shownCounts]).toEqual([0]);

    // Looks away between the event and the frame.
    isReaderAtEnd = () => {
      isReaderAtEnd = () => false;
      return true;
    };
    post("Второе");
    await until(() => entry()?.unread_count === 1);
    post("Третье");
    await until(() => entry()?.unread_count === 2);

    // Leaves just as it comes.
    isReaderAtEnd = () => true;
    await app.do.reading.markConversationRead(id);
    await until(() => entry()?.unread_count === 0);
    post("Четвёртое");
    await until(() => open().openWindow.messages.at(-1)?.body === "Четвёртое");
    await openChat(DIRECT);
    await until(() => entry()?.unread_count === 1);
  });

  test("a colleague's receipt, typing and an assistant's stream show and end", async () => {
    const { app, server, open, openChat } = await withGroup(0);
    const last = () =>
      mergeStreamMessages(app.slice(assistantStreams).get().aiStreams[DIRECT], open().openWindow.messages).at(-1);
    const typist = () => app.slice(typing).get().typingByConversation[DIRECT];
    const publish = (type: string, payload: object) =>
      server.publish(pavel.id, { type, conversation_id: DIRECT, payload });
    await openChat(DIRECT);
    server.post(pavel.id, DIRECT, "Вопрос");
    await expect.poll(last).toMatchObject({ body: "Вопрос", delivery_status: "sent" });
    await server.request(marina.id, `POST /v1/conversations/${DIRECT}/read`, {});
    await until(() => last()?.delivery_status === "read");

    publish("typing.updated", { user_id: marina.id, active: true, expires_at: new Date().toISOString() });
    await until(typist);
    await until(() => !typist());

    const stream = {
      conversation_id: DIRECT,
      stream_id: "s",
      sender_user_id: marina.id,
      created_at: "2100-01-01T00:00:00.000Z",
    };
    publish("message.stream.delta", { ...stream, state: "running", accumulated_content: "Отв" });
    await expect.poll(last).toMatchObject({ id: "stream:s", body: "Отв" });
    const final = server.post(marina.id, DIRECT, "Ответ");
    publish("message.stream.completed", { ...stream, state: "completed", final_message_id: final.id });
    await until(() => last()?.id === final.id);
  });
});

test("an answer under way bears the name of its author's earlier messages, else the member's", () => {
  const stream = {
    conversation_id: "c",
    stream_id: "s",
    sender_user_id: "vera",
    state: "running",
    created_at: "2100-01-01T00:00:00.000Z",
  };
  const earlier = message(1, { sender_id: "vera", sender_label: "Вера" });
  const members = new Map([["vera", { user_id: "vera", display_name: "Вера Агент" }]]);
  const nameIn = (...messages: Message[]) => mergeStreamMessages([stream], messages, members).at(-1)?.sender_label;
  expect([nameIn(earlier), nameIn()]).toEqual(["Вера", "Вера Агент"]);
});

test("an answer that nobody ends goes after a gap, and an interrupted one when it is deleted", async () => {
  const { app, server, open, openChat } = await withGroup(0);
  await openChat(DIRECT);
  const answers = () =>
    mergeStreamMessages(app.slice(assistantStreams).get().aiStreams[DIRECT], open().openWindow.messages)
      .map(({ id }) => id)
      .filter((id) => id.startsWith("stream:"));
  for (const state of ["running", "failed"]) {
    const stream = { conversation_id: DIRECT, stream_id: state, sender_user_id: marina.id, state };
    const payload = { ...stream, created_at: "2100-01-01T00:00:00.000Z" };
    server.publish(pavel.id, { type: "message.stream.delta", conversation_id: DIRECT, payload });
  }
  await until(() => answers().length === 2);
  app.do.realtime.scheduleRefresh();
  await expect.poll(answers).toEqual(["stream:failed"]);
  await app.do.messageActions.deleteMessageForMe(DIRECT, ["stream:failed"]);
  expect(answers()).toEqual([]);
});

test("reactions come and go, a refused deletion brings the message back, and clearing leaves a ready thread", async () => {
  const { app, server, id, idOf, open, openChat, bodies, entry, errorText } = await withGroup(3);
  const actions = app.do.messageActions;
  await openChat(id);
  for (const count of [1, 0]) {
    await actions.toggleMessageReaction(id, idOf(1), "👍");
    await until(() => open().openWindow.messages[0]?.reactions?.length === count);
  }
  server.faults.refuse("POST /v1/conversations/:id/messages/hide", { status: 400, message: "Нельзя", times: 1 });
  const refused = actions.deleteMessageForMe(id, [idOf(1)]);
  await until(() => bodies().length === 2);
  await refused;
  expect([bodies(), errorText()]).toEqual([numbered(1, 3), "Нельзя"]);

  await actions.deleteMessageForMe(id, [idOf(3)]);
  expect([bodies(), entry()?.last_message_preview]).toEqual([numbered(1, 2), "Сообщение 2"]);

  server.publish(pavel.id, { type: "conversation.cleared", conversation_id: id, payload: {} });
  await until(() => bodies().length === 0);
  expect([threadInitialHistoryState(open()), entry()?.last_message_preview]).toEqual(["ready", ""]);
});

test("a reaction shows before the server has answered, and goes when it is refused", async () => {
  const { app, server, id, idOf, open, openChat } = await withGroup(1);
  await openChat(id);
  const mine = () => open().openWindow.messages[0]?.reactions?.filter((reaction) => reaction.reacted_by_me).length;
  for (const count of [1, 0]) {
    const held = server.faults.hold("POST /v1/conversations/:id/messages/:message/reactions", { times: 1 });
    const done = app.do.messageActions.toggleMessageReaction(id, idOf(1), "👍");
    await until(() => mine() === count);
    held.remove();
    await done;
  }
  server.faults.refuse("POST /v1/conversations/:id/messages/:message/reactions", { times: 1 });
  expect([await app.do.messageActions.toggleMessageReaction(id, idOf(1), "👍"), mine()]).toEqual([false, 0]);
});

test("what is done to a message is done in its own chat, also when another is open by then", async () => {
  const { app, id, idOf, open, openChat, bodies, entry, errorText } = await withGroup(4);
  const actions = app.do.messageActions;
  await openChat(id);
  await openChat(DIRECT);
  await actions.toggleMessageReaction(id, idOf(1), "👍");
  await actions.setMessagePinned(id, idOf(2), true);
  await actions.deleteMessageForMe(id, [idOf(3)]);
  await actions.deleteOpenChatMessageForAll(id, idOf(4));
  expect([errorText(), entry()?.pinned_messages]).toMatchObject(["", [{ message_id: idOf(2) }]]);
  await openChat(id);
  expect([bodies(), open().openWindow.messages[0]?.reactions?.length]).toEqual([numbered(1, 2), 1]);
});

test("a changed message loses the lists that its record leaves out", async () => {
  const { server, id, open, openChat } = await withGroup(0);
  const { reactions, mentions, attachments, ...sent } = server.post(marina.id, id, "@Павел, вот акт");
  await openChat(id);
  const change = (payload: object) =>
    server.publish(pavel.id, { type: "message.updated", conversation_id: id, payload: { ...sent, ...payload } });
  const shown = () => open().openWindow.messages[0];
  change({ mentions: [{ user_id: pavel.id, start: 0, end: 6, label: "Павел" }], attachments: [{ id: "f" }] });
  await until(() => shown()?.mentions?.length === 1 && shown()?.attachments?.length === 1);
  change({ body: "Вот акт" });
  await until(() => shown()?.body === "Вот акт");
  expect(shown()).toMatchObject({ mentions: [], attachments: [] });
});

test("mention candidates: only the last query is asked for, and a known one comes back at once", async () => {
  const { app, server, id, openChat, entry } = await withGroup(0);
  const offered = () =>
    app
      .slice(mentionState)
      .get()
      .mentionCandidates.map(({ user_id }) => user_id);
  await openChat(id);
  await until(() => offered().length === 2);
  for (const query of ["м", "ма", "марин"]) app.do.mentions.searchMentionCandidates(query);
  // For whoever presses Enter before the server has answered.
  expect(offered()).toEqual([marina.id]);
  await until(() => !app.slice(mentionState).get().mentionCandidatesLoading);
  expect(offered()).toEqual([marina.id]);
  app.do.mentions.searchMentionCandidates(null);
  expect([offered().length, server.requests("GET /v1/conversations/:id/members").length]).toEqual([2, 2]);
  await openChat(DIRECT);
  await until(() => offered().length === 0);
  await openChat(id);
  expect([offered().length, server.requests("GET /v1/conversations/:id/members").length]).toEqual([2, 2]);
  await openChat(DIRECT);
  await server.request(pavel.id, `POST /v1/conversations/${id}/members`, { member_ids: [PEOPLE.denis.id] });
  await until(() => entry()?.member_count === 3);

  // Typed as soon as the group is open, and in the layout that has the "@".
  const held = server.faults.hold("GET /v1/conversations/:id/members");
  await openChat(id);
  const first = await held.next();
  app.do.mentions.searchMentionCandidates("vfhby");
  first.release();
  await until(() => offered().length > 0);
  expect(offered()).toEqual([marina.id]);
  held.remove();
  await until(() => !app.slice(mentionState).get().mentionCandidatesLoading);
  expect(offered()).toEqual([marina.id]);
});

describe("when life happens", () => {
  test("offline the chat stays readable; afterwards nothing is missing and nothing is double", async () => {
    const { app, server, id, open, list, openChat, bodies, post, entry, errorText } = await withGroup(3);
    await openChat(id);
    post("Сообщение 4");
    await openChat(DIRECT);
    await until(() => entry()?.unread_count === 1);
    server.goOffline();
    await until(() => !isConnected(app));
    await app.do.listLoading.refreshConversationList();
    await openChat(id);
    expect([bodies(), open().historyStatus, errorText()]).toEqual([numbered(1, 4), "stale", ""]);

    post("Сообщение 5");
    const joined = server.createGroup({ title: "Ещё", memberIds: [marina.id, pavel.id], history: 1 });
    server.goOnline();
    app.do.realtime.reconnectRealtimeNow();
    await until(() => open().historyStatus === "idle" && list().conversationListStatus === "idle");
    expect([bodies(), entry()?.unread_count, open().refreshError]).toEqual([numbered(1, 5), 2, ""]);
    expect(list().byId.has(joined.id)).toBe(true);
  });

  test("a chat stays on top for what could not be sent there, of which the server's list knows nothing", async () => {
    const { app, server, id, openChat, list, send } = await withGroup(1);
    const top = () => list().conversations[0]?.id;
    await openChat(id);
    server.post(marina.id, DIRECT, "Новее");
    await until(() => top() === DIRECT);
    server.faults.drop("POST /v1/conversations/:id/messages");
    await send("Слова");
    await app.do.listLoading.fetchConversationList();
    expect(top()).toBe(id);
  });

  test("a slow list doesn't take back a message that arrived meanwhile", async () => {
    const { app, server, id, post, list } = await withGroup(1);
    const held = server.faults.hold(LIST, { times: 1 });
    const refreshed = app.do.listLoading.refreshConversationList();
    const answer = await held.next();
    post("Новое");
    await until(() => list().byId.get(id)?.unread_count === 1);
    answer.release();
    await refreshed;
    expect(list().byId.get(id)).toMatchObject({ unread_count: 1, last_message_preview: "Новое" });
  });

  test("a token that runs out in the middle of paging goes unseen", async () => {
    const { app, server, id, open, openChat, bodies, post, errorText } = await withGroup(150);
    await openChat(id);
    const { scrollTarget } = open();
    server.expireTokens();
    await app.do.paging.loadOlderMessages();
    post("Сообщение 151");
    await expect.poll(bodies, { timeout: 15_000 }).toEqual(numbered(1, 151));
    expect([open().scrollTarget, errorText()]).toEqual([scrollTarget, ""]);
    expect(server.requests(HISTORY).map(({ status }) => status)).toContain(401);
  });

  test("after a restart a send that was under way can be sent again", async () => {
    const { app, server, id, openChat } = await withGroup(1);
    await openChat(id);
    app.do.messages.showOptimisticMessage(buildOptimisticMessage(pavel, id, { clientRequestId: "r1", body: "В пути" }));
    app.resource(deferredWrites).flush();
    app.stop();

    const restarted = await startClient(server);
    await restarted.openChat(id);
    expect(restarted.open().openWindow.messages).toMatchObject([{}, { body: "В пути", delivery_status: "failed" }]);
  });

  testOfWebStorage("the next person sees nothing of the first, not even an answer that comes late", async () => {
    const { app, server, stored, open, list, openChat, signIn } = await withGroup(0);
    server.post(pavel.id, CHATS.saved.id, "Тайна");
    await openChat(CHATS.saved.id);
    app.resource(deferredWrites).flush();
    expect([...stored.values()].join()).toContain("Тайна");

    const held = server.faults.hold(HISTORY, { times: 1 });
    const late = app.do.history.refreshConversationMessages();
    const answer = await held.next();
    await app.do.session.signOut();
    await signIn(marina.id);
    answer.release();
    await late;
    app.resource(deferredWrites).flush();
    expect(JSON.stringify([open(), list().conversations, ...stored.values()])).not.toContain("Тайна");
  });
});
