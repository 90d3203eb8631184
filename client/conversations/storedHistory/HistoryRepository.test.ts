import { expect, test, vi } from "vitest";
import type { Message } from "../../records/message.ts";
import { buildHistoryWindow } from "../history/historyWindow.ts";
import { at, idsOf, message, messages } from "../testing/sampleRecords.ts";
import { HistoryRepository } from "./HistoryRepository.ts";

function tailPage(list: readonly Message[], revision: number) {
  return { kind: "tail", messages: list, reachesStart: false, revision } as const;
}

async function allOf(history: HistoryRepository, conversationId = "chat"): Promise<Message[]> {
  const stored: Message[] = [];
  for await (const batch of history.visitRange("me", conversationId, [at(0), ""], [at(999), ""])) stored.push(...batch);
  return stored;
}

test("whatever is told of a message while a page is on its way outlives that page", async () => {
  const history = new HistoryRepository(() => {});
  history.commitPage("me", "chat", tailPage(messages(1, 5), history.beginRead()));
  const asked = history.beginRead();
  history.tell("me", "chat", { id: "m6", copy: message(6) });
  history.tell("me", "chat", { id: "m2", deleted: true });
  history.tell("me", "chat", { id: "m3", fields: { body: "Иначе" } });
  history.tell("me", "chat", { id: "m4", attachmentId: "film", patch: { playback_status: "ready" } });
  history.tell("me", "chat", { id: "m9", fields: { body: "Никто не знает, чьё" } });
  const film = [{ id: "film", kind: "video" }] as Message["attachments"];
  const page = [message(2), message(3, { view_count: 7 }), message(4, { attachments: film }), message(5)];
  history.commitPage("me", "chat", tailPage(page, asked));

  const stored = await allOf(history);
  expect(idsOf(stored)).toEqual(["m1", "m3", "m4", "m5", "m6"]);
  expect(stored).toMatchObject([
    {},
    { body: "Иначе", view_count: 7 },
    { attachments: [{ playback_status: "ready" }] },
    {},
    {},
  ]);
});

test("a page proves what is gone, and an older one that comes later doesn't bring it back", async () => {
  const history = new HistoryRepository(() => {});
  const [older, newer] = [history.beginRead(), history.beginRead()];
  history.commitPage("me", "chat", tailPage([message(1), message(3)], newer));
  history.commitPage("me", "chat", tailPage(messages(1, 3), older));
  expect(idsOf(await allOf(history))).toEqual(["m1", "m3"]);
  history.commitPage("me", "chat", tailPage([message(1)], history.beginRead()));
  expect(idsOf(await allOf(history))).toEqual(["m1"]);
});

test("only whole stretches are read, joined where their pages touch", async () => {
  const history = new HistoryRepository(() => {});
  const before = async (number: number) => {
    const page = await history.readAdjacent("me", "chat", [at(number), `m${number}`], "before");
    return page && [idsOf(page.messages).join(" "), page.gap, page.cursor?.beforeId];
  };
  history.commitPage("me", "chat", tailPage(messages(7, 9), history.beginRead()));
  history.tell("me", "chat", { id: "m2", copy: message(2) });
  expect([await before(9), await before(7), await before(3)]).toEqual([
    ["m7 m8", true, "m7"],
    ["", true, undefined],
    undefined,
  ]);

  const page = { kind: "before", before: [at(7), "m7"], messages: messages(1, 6), reachesStart: true } as const;
  history.commitPage("me", "chat", { ...page, revision: history.beginRead() });
  expect(await before(9)).toEqual(["m1 m2 m3 m4 m5 m6 m7 m8", false, undefined]);
  const after = await history.readAdjacent("me", "chat", [at(9), "m9"], "after");
  expect(after).toMatchObject({ messages: [], gap: false });
});

test("a chat that nobody opens follows its live messages, until one was missed", async () => {
  const history = new HistoryRepository(() => {});
  const lastOf = async () => (await history.readWindow("me", "chat"))?.messages.at(-1)?.id;
  history.commitPage("me", "chat", tailPage(messages(1, 80), history.beginRead()));
  const window = {
    conversationId: "chat",
    kind: "tail",
    messages: messages(1, 80),
    cursor: null,
    accessedAt: 1,
  } as const;
  history.rememberWindow("me", buildHistoryWindow(window));
  history.tell("me", "chat", { id: "m81", copy: message(81), follows: "m80" });
  expect(await history.readWindow("me", "chat")).toMatchObject({
    lastMessageId: "m81",
    olderCursor: { beforeId: "m2" },
  });
  history.tell("me", "chat", { id: "m83", copy: message(83), follows: "m82" });
  expect(await lastOf()).toBe("m81");
});

test("clearing a chat voids what began before it, and leaves the other chats and people alone", async () => {
  const history = new HistoryRepository(() => {});
  const asked = history.beginRead();
  history.tell("me", "other", { id: "m1", copy: message(1) });
  history.tell("you", "chat", { id: "m1", copy: message(1) });
  history.tell("me", "chat", { id: "m1", copy: message(1) });
  await history.clear("me", "chat");
  history.commitPage("me", "chat", tailPage(messages(1, 3), asked));
  expect([await allOf(history), idsOf(await allOf(history, "other"))]).toEqual([[], ["m1"]]);
  await history.clear("me");
  expect(await allOf(history, "other")).toEqual([]);
  expect((await Array.fromAsync(history.visitRange("you", "chat", [at(0), ""], [at(9), ""]))).flat()).toHaveLength(1);
});

test("an account that has used up its room pauses, and clearing a chat makes room", async () => {
  using _log = vi.spyOn(console, "warn").mockImplementation(() => {});
  const told: boolean[] = [];
  const history = new HistoryRepository((paused) => told.push(paused), { budget: 20_000 });
  const body = "я".repeat(4000);
  history.tell("me", "chat", { id: "m1", copy: message(1, { body }) });
  expect(await allOf(history)).toHaveLength(1);
  history.tell("me", "other", { id: "m2", copy: message(2, { body: body + body }) });
  expect(await history.flush()).toBe(false);
  await history.clear("me", "chat");
  history.tell("me", "other", { id: "m2", copy: message(2, { body: body + body }) });
  expect([await allOf(history, "other"), told]).toMatchObject([[{ id: "m2" }], [true, false]]);
});

test("what cannot be cleared goes with the whole database", async () => {
  using _log = vi.spyOn(console, "warn").mockImplementation(() => {});
  const history = new HistoryRepository(() => {});
  history.tell("me", "chat", { id: "m1", copy: message(1) });
  expect(await allOf(history)).toHaveLength(1);
  using _damage = vi.spyOn(IDBObjectStore.prototype, "delete").mockImplementation(() => {
    throw new DOMException("Damaged", "UnknownError");
  });
  await history.clear("me");
  expect(await allOf(history)).toEqual([]);
});
