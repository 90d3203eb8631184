import { describe, expect, test, vi } from "vitest";
import { CHATS, PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { isConnected } from "../../session/login.ts";
import { deferredWrites } from "../deferredWrite.ts";
import { listLoads } from "../list/listLoading.ts";
import { outbox } from "../sending/outbox.ts";
import { HISTORY, LIST, numbered, startClient, until, withGroup, testOfWebStorage } from "../testing/runningClient.ts";
import { unsent } from "../testing/sampleRecords.ts";
import type { ThreadViewport } from "./openConversation.ts";
import { threadCache } from "./threadCache.ts";
import { getViewport, lendViewport } from "./threadViewport.ts";

const { pavel, marina } = PEOPLE;
const DIRECT = CHATS.pavelMarina.id;

describe("after an outage whose events are not replayed", () => {
  test("older pages lose what was deleted, also when the first try to read them fails", async () => {
    const { app, server, id, idOf, openChat, bodies } = await withGroup(290);
    await openChat(id);
    await app.do.paging.loadOlderMessages();
    await app.do.paging.loadOlderMessages();
    server.goOffline();
    const deleted = [1, 30, 190, 280];
    for (const number of deleted)
      await server.request(pavel.id, `DELETE /v1/conversations/${id}/messages/${idOf(number)}`);
    server.goOnline();
    server.sockets.refuse();

    const held = server.faults.hold(HISTORY, { times: 1 });
    app.do.realtime.scheduleRefresh("all");
    const newestPage = await held.next();
    server.faults.refuse(HISTORY, { times: 1 });
    newestPage.release();
    await expect
      .poll(bodies, { timeout: 20_000 })
      .toEqual(numbered(1, 290).filter((_, index) => !deleted.includes(index + 1)));
  });

  test("more than a page of news does not carry off someone who reads further up", async () => {
    const { app, server, id, idOf, open, openChat, bodies, post } = await withGroup(50);
    await openChat(id);
    lendViewport(app, open().openWindow.generation, () => ({ messageId: idOf(5), offset: 0, messageTime: "" }));
    server.sockets.refuse();
    server.sockets.cut();
    numbered(51, 200).forEach(post);
    await app.do.history.refreshAfterOutage();
    expect([bodies(), open().hasNewerHistory]).toEqual([numbered(1, 50), true]);
  });

  test("whoever goes to the end while the refresh waits for the network stays there", async () => {
    const { app, server, id, idOf, open, openChat } = await withGroup(60, 40);
    await openChat(id);
    let viewport: ThreadViewport = { messageId: idOf(21), offset: 0, messageTime: "" };
    lendViewport(app, open().openWindow.generation, () => viewport);
    server.faults.drop(HISTORY);
    const refreshing = app.do.history.refreshAfterOutage(false);
    viewport = { ...viewport, isAtEnd: true };
    const { scrollTarget } = open();
    await refreshing;
    expect(open().scrollTarget).toEqual(scrollTarget);
  });

  test("what a renewed token brings before the socket is back counts as missed", async () => {
    const { app, server, id, open, openChat, bodies, post, entry } = await withGroup(1);
    await openChat(id);
    server.sockets.refuse();
    server.sockets.cut();
    server.expireTokens(pavel.id);
    await until(() => !isConnected(app));
    post("Ночью");
    // Whatever is asked first renews the token, and with it the list and the history.
    await app.do.listLoading.refreshSpaces();
    await until(() => entry()?.unread_count && bodies().includes("Ночью"));
    expect(open().missedAt).toBeGreaterThan(0);
  });

  test("the way to the first missed message does not wait for a second refresh", async () => {
    const { app, server, id, idOf, open, openChat, post } = await withGroup(1);
    await openChat(id);
    const atEnd = { messageId: idOf(1), offset: 0, messageTime: "", isAtEnd: true };
    lendViewport(app, open().openWindow.generation, () => atEnd);
    server.sockets.refuse();
    server.sockets.cut();
    const missed = post("Ночью");
    const refreshing = app.do.history.refreshAfterOutage();
    // The socket opens meanwhile.
    app.do.history.noteGap();
    await refreshing;
    expect(open().scrollTarget?.messageId).toBe(missed.id);
    expect(open().missedAt).toBeGreaterThan(0);
    // That one finds the reader at the end again, and leaves them there.
    const { scrollTarget } = open();
    await app.do.history.refreshAfterOutage();
    expect(open().scrollTarget).toEqual(scrollTarget);
  });
});

test("a viewport leads back from another chat to a message that has to be loaded, without a highlight", async () => {
  const { app, id, idOf, open, openChat, bodies, settled } = await withGroup(300);
  const viewport = { messageId: idOf(20), offset: -12, messageTime: "" };
  await openChat(id);
  const leave = lendViewport(app, open().openWindow.generation, () => viewport);
  const restoreViewport = getViewport(app);
  await openChat(DIRECT);
  leave();
  expect(getViewport(app)).toBeNull();

  app.do.opening.selectConversation(id, { restoreViewport });
  await settled();
  expect(bodies()).toContain("Сообщение 20");
  expect(open()).toMatchObject({
    focusMessageId: "",
    scrollTarget: { messageId: idOf(20), restoreViewport: viewport },
  });
});

test("who chooses the open chat behind a page comes back to their place, or else to what is unread", async () => {
  const { app, id, idOf, open, openChat, post, entry } = await withGroup(60);
  await openChat(id);
  const choose = () => {
    const { generation } = open().openWindow;
    lendViewport(app, generation, () => ({ messageId: idOf(20), offset: 0, messageTime: "" }))();
    app.do.opening.selectConversation(id);
    return open().scrollTarget?.messageId;
  };
  expect(choose()).toBe(idOf(20));
  const news = post("Новое");
  await until(() => entry()?.unread_count);
  expect(choose()).toBe(news.id);
});

test("a start asks for the list beside the profile, and misses nothing that comes before its socket opens", async () => {
  const { app, server, id, post } = await withGroup(1);
  app.stop();
  await until(() => server.sockets.count(pavel.id) === 0);
  const profile = server.faults.hold("GET /v1/profile/me");
  const lists = server.faults.hold(LIST);
  const starting = startClient(server);
  await lists.next();
  lists.remove();
  post("Между списком и сокетом");
  profile.remove();
  expect((await starting).list().byId.get(id)?.last_message_preview).toBe("Между списком и сокетом");
});

test("an outage costs one reading of the list, once the socket is back", async () => {
  const { app, server, open } = await withGroup(1);
  app.resource(listLoads).lastListLoadAt = 0;
  const before = server.requests(LIST).length;
  server.goOffline();
  await until(() => !isConnected(app));
  await app.do.listLoading.refreshConversationList();
  expect(server.requests(LIST).length).toBe(before + 1);
  server.goOnline();
  await until(() => isConnected(app));
  await until(() => open().missedAt === 0);
  expect(server.requests(LIST).length).toBe(before + 2);
});

test("a token renewal before any event misses nothing between its two sockets", async () => {
  const { app, server, post, entry } = await withGroup(1);
  const sockets: (() => void)[] = [];
  const RealSocket = WebSocket;
  vi.stubGlobal("WebSocket", function (address: string) {
    const waiting: Partial<WebSocket> = { close() {} };
    sockets.push(() => Object.assign(new RealSocket(address), waiting));
    return waiting;
  });
  server.expireTokens(pavel.id);
  await app.do.listLoading.refreshConversationListAnew();
  await until(() => sockets.length > 0 && !app.resource(listLoads).flight && server.sockets.count(pavel.id) === 0);
  post("Между сокетами");
  sockets[0]?.();
  await until(() => entry()?.last_message_preview === "Между сокетами");
});

testOfWebStorage(
  "the thread cache takes over the old single record, writes one chat for a message, and goes at sign-out",
  async () => {
    const { app, server, stored, id, openChat } = await withGroup(3);
    const cacheKeys = () => [...stored.keys()].filter((key) => key.includes("thread-cache"));
    await openChat(id);
    await openChat(DIRECT);
    const [group, direct] = [id, DIRECT].map((chatId) => app.resource(threadCache).get(chatId));
    const windows = [group, { ...direct, messages: [{ ...unsent(1), conversation_id: DIRECT }] }];
    app.stop();
    app.endAccount();
    stored.set(`velmo.chat.thread-cache.v2:${pavel.id}`, JSON.stringify({ version: 2, windows }));

    const restarted = await startClient(server);
    const cached = () => restarted.app.resource(threadCache).get(id)?.messages.length;
    expect(cached()).toBe(3);
    expect(restarted.app.resource(outbox).messagesOf(DIRECT)).toMatchObject([{ delivery_status: "failed" }]);
    restarted.app.resource(deferredWrites).flush();
    expect(cacheKeys()).toEqual([expect.stringContaining(id), expect.stringContaining(DIRECT)]);

    const setItem = vi.spyOn(localStorage, "setItem");
    server.post(marina.id, id, "Новое");
    await until(() => cached() === 4);
    restarted.app.resource(deferredWrites).flush();
    expect(setItem.mock.calls.map(([key]) => key)).toEqual([expect.stringContaining(id)]);

    await restarted.app.do.session.signOut();
    expect(cacheKeys()).toEqual([]);
  },
);
