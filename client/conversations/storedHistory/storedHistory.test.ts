/*
 * Runs whole clients against a test server and an IndexedDB held in memory, to check what the
 * stored history keeps, gives back and forgets. A test usually opens a group chat, changes
 * something, and saves before it looks at the database or starts a second client on the same
 * server. Taking the server offline shows that what appears then comes from storage. Bodies are
 * numbered, so one comparison proves order, completeness and the absence of duplicates.
 */
import { IDBFactory } from "fake-indexeddb";
import { expect, test, vi } from "vitest";
import { CHATS, PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { deferredWrites } from "../deferredWrite.ts";
import { storeWindow } from "../history/storedWindows.ts";
import { threadCache } from "../history/threadCache.ts";
import { getViewport, lendViewport } from "../history/threadViewport.ts";
import { numbered, startClient, until, withGroup } from "../testing/runningClient.ts";
import { message } from "../testing/sampleRecords.ts";
import { HISTORY_DATABASE } from "./historyDatabase.ts";
import { historyStorage, withStoredHistory } from "./storedHistory.ts";

const { pavel, marina } = PEOPLE;

/**
 * Deferred writes go first, so that what they hand to the history is there when it is flushed in
 * turn.
 */
async function save(app: AppRuntime) {
  app.resource(deferredWrites).flush();
  await withStoredHistory(app, (history) => history.flush());
}

/**
 * Reads the stores directly, past the app, and gives one string, so that a test can look for a
 * text wherever it might have been left.
 */
async function everythingStored(): Promise<string> {
  const opening = indexedDB.open(HISTORY_DATABASE);
  await until(() => opening.readyState === "done");
  const { result: database } = opening;
  const stores = [...database.objectStoreNames];
  const requests = stores.map((name) => database.transaction(name).objectStore(name).getAll());
  await until(() => requests.every(({ readyState }) => readyState === "done"));
  return JSON.stringify(requests.map(({ result }) => result));
}

test("after a restart a chat opens and pages back without a network, and then learns what it missed", async () => {
  const { app, server, id, idOf, openChat } = await withGroup(250);
  await openChat(id);
  await app.do.paging.loadOlderMessages();
  await app.do.paging.loadOlderMessages();
  // Moves to another chat, so the group is not the open one when the client stops.
  await openChat(CHATS.saved.id);
  await save(app);
  app.stop();
  app.endAccount();

  const restarted = await startClient(server);
  server.post(marina.id, id, "Сообщение 251");
  // The list shows that the live message has arrived although the chat was not opened; only then
  // may the network go.
  await until(() => restarted.list().byId.get(id)?.last_message_preview === "Сообщение 251");
  server.goOffline();
  await restarted.openChat(id);
  expect(restarted.bodies().at(-1)).toBe("Сообщение 251");
  // A null cursor means the chat's start. All these pages are read offline, so a gap in the stored
  // ranges would show in the numbers.
  while (restarted.open().openWindow.cursor) await restarted.app.do.paging.loadOlderMessages();
  expect(restarted.bodies()).toEqual(numbered(1, 251));

  // The client is offline and cannot hear of this, so it has to find out after reconnecting: 251
  // messages become 250.
  await server.request(pavel.id, `DELETE /v1/conversations/${id}/messages/${idOf(3)}`);
  server.goOnline();
  await expect.poll(() => restarted.bodies().length, { timeout: 20_000 }).toBe(250);
});

test("answers quote neither deleted words nor those before a correction, after a restart neither", async () => {
  const { app, server, id, open, openChat, post } = await withGroup(0);
  const [corrected = "", deleted = ""] = ["Опечатко", "Тайна"].map((body) => post(body).id);
  for (const replyToId of [corrected, deleted]) server.post(pavel.id, id, "Ответ", { replyToId });
  await openChat(id);
  await server.request(marina.id, `PATCH /v1/conversations/${id}/messages/${corrected}`, { body: "Опечатка" });
  await server.request(marina.id, `DELETE /v1/conversations/${id}/messages/${deleted}`);
  // The two answers were posted last, so they stay the last two even after a quoted message is
  // deleted.
  const quoted = ({ openWindow } = open()) => openWindow.messages.slice(-2).map(({ reply_preview }) => reply_preview);
  const renewed = [{ body: "Опечатка" }, { unavailable: true }];
  await expect.poll(() => quoted()).toMatchObject(renewed);
  await save(app);
  app.stop();
  app.endAccount();

  const restarted = await startClient(server);
  server.goOffline();
  await restarted.openChat(id);
  // Offline, the quotes can only come from the database, which must hold the renewed previews and
  // not the first ones.
  expect(quoted(restarted.open())).toMatchObject(renewed);
});

test("what an earlier build had in the web storage moves into the database", async () => {
  const { app, server, stored, id, openChat } = await withGroup(3);
  await openChat(id);
  const window = app.resource(threadCache).get(id);
  app.stop();
  app.endAccount();
  // A new factory is an empty database, so the window written to the web storage next has not been
  // moved yet.
  globalThis.indexedDB = new IDBFactory();
  if (window) storeWindow(pavel.id, window, []);
  await startClient(server);
  await expect.poll(everythingStored).toContain("Сообщение 3");
  // The old entries must also be removed, not just copied.
  await expect.poll(() => [...stored.keys()].filter((key) => key.includes("thread-cache"))).toEqual([]);
});

test("reading on and on keeps a bounded part of the chat in memory, and either end comes back", async () => {
  const { app, server, id, open, openChat, bodies } = await withGroup(1250);
  await openChat(id);
  // A function, not a fixed value: each call names the message that is first by then, so the
  // reader stays at the top as pages arrive.
  const top = () => ({ messageId: open().openWindow.messages[0]?.id ?? "", offset: 0, messageTime: "" });
  lendViewport(app, open().openWindow.generation, top);
  while (open().openWindow.cursor) {
    await app.do.paging.loadOlderMessages();
    // Trimming follows the loading as an effect of its own, so the length may exceed the limit for
    // a moment.
    await until(() => open().openWindow.messages.length <= 1000);
  }
  expect(getViewport(app)).toMatchObject({ messageId: open().openWindow.messages[0]?.id });
  // The reader is at the top, so the 250 newest of the 1250 messages have left the memory.
  expect(bodies()).toEqual(numbered(1, 1000));

  const end = () => ({ messageId: open().openWindow.messages.at(-1)?.id ?? "", offset: 0, messageTime: "" });
  lendViewport(app, open().openWindow.generation, end);
  while (open().hasNewerHistory) {
    await app.do.paging.loadNewerMessages();
    await until(() => open().openWindow.messages.length <= 1000);
  }
  // Reading towards the end drops the other side: 1250 less 1000 leaves 251 as the first.
  expect(bodies()).toEqual(numbered(251, 1250));
  expect(open().openWindow.cursor).not.toBeNull();

  lendViewport(app, open().openWindow.generation, top);
  // The window is already full, so loading older messages pushes its end out again.
  while (!open().hasNewerHistory) await app.do.paging.loadOlderMessages();
  server.goOffline();
  app.do.history.jumpToBottom();
  await until(() => !open().hasNewerHistory);
  // The stored end is its last message and a page of 100 before it: 1150 to 1249, and then 1250.
  expect(bodies()).toEqual(numbered(1150, 1250));
});

test("signing out leaves none of the person's messages, not even of an answer that comes late", async () => {
  const { app, id, openChat, post, bodies, signIn } = await withGroup(5);
  await openChat(id);
  post("Тайна");
  await until(() => bodies().includes("Тайна"));
  await save(app);
  expect(await everythingStored()).toContain("Тайна");

  // A record under another account, with a text of its own, shows that signing out clears one
  // account and not the whole database.
  await withStoredHistory(app, (history) =>
    history.tell(marina.id, id, { id: "m", copy: message(1, { body: "Тайна Марины" }) }),
  );
  // Started before signing out and awaited after it, so its answer may arrive when the account's
  // history is already cleared.
  const late = app.do.history.refreshConversationMessages();
  await app.do.session.signOut();
  await late;
  await withStoredHistory(app, (history) => history.flush());
  // The lookahead lets the other account's text pass, while the same word without that ending
  // fails the test.
  expect(await everythingStored()).not.toMatch(/Тайна(?! Марины)|Сообщение/);

  await signIn(pavel.id);
  // The next sign-in also removes what the other account had left.
  await expect.poll(everythingStored).not.toContain("Тайна");
});

test("a full database pauses, while the chats go on; once there is room, what comes is kept again", async () => {
  // The console is restored when the test ends, even if it fails.
  using _log = vi.spyOn(console, "warn").mockImplementation(() => {});
  const { app, id, openChat, post, bodies } = await withGroup(5);
  const isPaused = () => app.slice(historyStorage).get().paused;
  // Every put fails as it would with a full disk, while reading still works.
  const put = vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(() => {
    throw new DOMException("Full", "QuotaExceededError");
  });
  await openChat(id);
  await until(isPaused);
  post("Мимо базы");
  await until(() => bodies().includes("Мимо базы"));
  // Still no room, so this retry has to leave the history paused.
  await withStoredHistory(app, (history) => history.retry());
  expect(isPaused()).toBe(true);

  put.mockRestore();
  await withStoredHistory(app, (history) => history.retry());
  expect(isPaused()).toBe(false);
  // The message came during the pause and was not stored then; the refresh fetches it again, and
  // this time it is kept.
  await app.do.history.refreshConversationMessages();
  await save(app);
  expect(await everythingStored()).toContain("Мимо базы");
});
