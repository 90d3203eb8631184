import { expect, test, vi } from "vitest";
import { CHATS, PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { askToConfirm } from "../../look/overlays/questions.tsx";
import { composerState, composerText } from "../drafts/composerState.ts";
import { HISTORY, startClient, until, withGroup } from "../testing/runningClient.ts";

vi.mock("../../look/overlays/questions.tsx", () => ({ askToConfirm: vi.fn() }));

const TARGET = CHATS.pavelMarina.id;
const SEND = "POST /v1/conversations/:id/messages";
const POLL = "GET /v1/conversations/:id/messages/:message/poll";
const FORWARD = "POST /v1/conversations/:id/forwards";

/** The whole group waits in the composer of the direct chat, over a draft. */
async function staged(history: number, fileName?: string) {
  const client = await withGroup(history);
  const { app, server, id, open, openChat, settled } = client;
  const before = server.messages(TARGET).length;
  await openChat(TARGET);
  app.do.drafts.setComposerText("Черновик");
  await openChat(id);
  if (fileName)
    await app.do.sending.sendMessage(id, { kind: "text", body: "", files: [new File(["данные"], fileName)] });
  const { messages } = open().openWindow;
  await app.do.forwarding.stageForwardMessages(messages.toReversed(), TARGET);
  await settled();
  return {
    ...client,
    messages,
    card: () => app.slice(composerState).get().pendingForwardDraft,
    arrived: () => server.messages(TARGET).slice(before),
  };
}

test("lost answers and a restart repeat neither the note nor a message, and the draft comes back", async () => {
  const { app, server, id, drafts, messages, openChat, settled, send, card, arrived, bodies } = await staged(3);
  await openChat(id);
  await app.do.forwarding.stageForwardMessages(messages.slice(0, 1), TARGET);
  await settled();
  // Neither an event nor a page of history may tell of what has arrived.
  const noHistory = server.faults.drop(HISTORY);
  server.sockets.refuse();
  server.sockets.cut();
  server.faults.drop(SEND, { lose: "answer", times: 1 });
  expect(await send("Посмотри")).toBe(false);
  expect(card()).toMatchObject({ messages: { length: 3 }, sending: false, error: expect.stringMatching(/связи/) });

  const first = server.faults.hold(FORWARD, { times: 1 });
  const second = app.do.sending.sendComposerMessage();
  const answer = await first.next();
  await app.do.forwarding.cancelPendingForward(TARGET);
  expect(await app.do.sending.sendComposerMessage()).toBe(false);
  server.faults.drop(FORWARD, { lose: "answer", times: 1 });
  answer.release();
  expect([await second, card()?.messages.length]).toEqual([false, 2]);
  expect(bodies().filter((body) => body === "Посмотри")).toHaveLength(1);

  app.stop();
  noHistory.remove();
  server.sockets.accept();
  const restarted = await startClient(server, { drafts });
  await restarted.openChat(TARGET);
  expect(await restarted.app.do.sending.sendComposerMessage()).toBe(true);
  expect(arrived().map(({ body }) => body)).toEqual(["Посмотри", "Сообщение 1", "Сообщение 2", "Сообщение 3"]);
  expect(composerText(restarted.app).body).toBe("Черновик");
});

test("a note that turns out to have arrived leaves the waiting forward, so nothing added to it repeats it", async () => {
  const { app, server, drafts, send } = await staged(1);
  server.faults.drop(HISTORY);
  server.sockets.refuse();
  server.sockets.cut();
  server.faults.drop(SEND, { lose: "answer", times: 1 });
  expect(await send("Посмотри")).toBe(false);
  expect(composerText(app).body).toBe("Посмотри");

  app.stop();
  server.faults.clear();
  server.sockets.accept();
  const restarted = await startClient(server, { drafts });
  await restarted.openChat(TARGET);
  expect(restarted.app.slice(composerState).get().pendingForwardDraft?.messages).toHaveLength(1);
  expect(composerText(restarted.app).body).toBe("");
});

test("a forward on its way leaves the field to what one writes next, also when it fails", async () => {
  const { app, server, settled, card, arrived } = await staged(2);
  const body = () => composerText(app).body;
  const send = () => app.do.sending.sendComposerMessage();
  app.do.drafts.setComposerText("Посмотри");
  const first = server.faults.hold(FORWARD, { times: 1 });
  const forwarded = send();
  const answer = await first.next();
  expect([body(), card()]).toMatchObject(["Черновик", { sending: true, isBehind: true }]);
  // The second half of a double press.
  expect(await send()).toBe(false);

  app.do.drafts.setComposerText("Черновик дописан");
  server.faults.refuse(FORWARD, { status: 500 });
  answer.release();
  expect([await forwarded, body()]).toEqual([false, "Черновик дописан"]);
  expect(card()).toMatchObject({ messages: { length: 1 }, sending: false, error: expect.stringMatching(/./) });
  expect(await send()).toBe(true);
  expect([body(), card()?.isBehind]).toEqual(["", true]);

  await app.do.forwarding.resumePendingForward(TARGET);
  expect(card()?.isBehind).toBe(false);
  server.faults.clear();
  expect(await send()).toBe(true);
  await settled();
  expect(card()).toBeNull();
  expect(arrived().map((message) => message.body)).toEqual([
    "Посмотри",
    "Сообщение 1",
    "Черновик дописан",
    "Сообщение 2",
  ]);
});

test("what one writes behind a forward shows and arrives after its last message", async () => {
  const { app, server, arrived, bodies } = await staged(2);
  const send = () => app.do.sending.sendComposerMessage();
  const first = server.faults.hold(FORWARD, { times: 1 });
  app.do.drafts.setComposerText("Посмотри");
  const forwarded = send();
  const answer = await first.next();
  app.do.drafts.setComposerText("Что скажешь?");
  const written = send();
  const inOrder = ["Посмотри", "Сообщение 1", "Сообщение 2", "Что скажешь?"];
  expect(bodies().slice(-4)).toEqual(inOrder);
  answer.release();
  expect(await Promise.all([forwarded, written])).toEqual([true, true]);
  expect(arrived().map(({ body }) => body)).toEqual(inOrder);
});

test("an answer to somebody is no note of the forward that waits in the field", async () => {
  const { app, server, open, card, arrived } = await staged(1);
  const body = () => composerText(app).body;
  app.do.drafts.setComposerText("Посмотри");
  const question = server.post(PEOPLE.marina.id, TARGET, "Когда?");
  await until(() => open().openWindow.messages.some(({ id }) => id === question.id));
  app.do.drafts.selectReplyTarget(question.id);
  expect([body(), card()]).toMatchObject(["Черновик", { sending: false, isBehind: true }]);
  await app.do.sending.sendComposerMessage();
  expect(arrived().at(-1)).toMatchObject({ body: "Черновик", replyToId: question.id });

  await app.do.forwarding.resumePendingForward(TARGET);
  expect(body()).toBe("Посмотри");
});

test("the buttons of a waiting forward mean its own chat, also when another is open by then", async () => {
  const { app, id, openChat, card } = await staged(1);
  const field = () => composerText(app).body;
  await openChat(id);
  app.do.drafts.setComposerText("Группе");
  await app.do.forwarding.resumePendingForward(TARGET);
  await app.do.forwarding.cancelPendingForward(TARGET);
  expect(field()).toBe("Группе");
  await openChat(TARGET);
  expect([card(), field()]).toEqual([null, "Черновик"]);
});

test("a second Enter, meant for a forward on its way, does not save the half-written edit under it", async () => {
  const { app, server, id, messages, openChat, settled, send, card, arrived } = await staged(1);
  await app.do.forwarding.cancelPendingForward(TARGET);
  await send("Весь текст");
  await settled();
  app.do.drafts.editLastMessage();
  app.do.drafts.setComposerText("Весь");
  await openChat(id);
  await app.do.forwarding.stageForwardMessages(messages, TARGET);
  await settled();

  const answer = server.faults.hold(FORWARD, { times: 1 });
  const forwarded = app.do.sending.sendComposerMessage();
  const held = await answer.next();
  expect(await app.do.sending.editMessage()).toBe(false);
  held.release();
  expect([await forwarded, card()]).toEqual([true, null]);
  expect(arrived().map(({ body }) => body)).toEqual(["Весь текст", "Сообщение 1"]);
  app.do.drafts.setComposerText("Всё");
  expect(await app.do.sending.editMessage()).toBe(true);
  expect(arrived()[0]?.body).toBe("Всё");
});

test("a suspicious file goes only after a yes", async () => {
  const { app, card, arrived, open } = await staged(0, "счёт.pdf.exe");
  vi.mocked(askToConfirm).mockResolvedValueOnce(false).mockResolvedValueOnce(true);
  await app.do.sending.sendComposerMessage();
  expect([card()?.error, arrived()]).toEqual(["Пересылка отменена", []]);
  expect(open().openWindow.messages.filter(({ id }) => id.startsWith("local-"))).toEqual([]);
  await app.do.sending.sendComposerMessage();
  expect([card(), arrived()[0]?.attachments[0]?.name]).toEqual([null, "счёт.pdf.exe"]);
});

test.each([
  ["by the server", 0],
  ["by the client, for a server that cannot", 1],
])("a file is copied %s, with its author, and can be read there", async (_way, refusals) => {
  const { app, server, arrived, messages } = await staged(0, "смета.txt");
  server.faults.refuse("GET /v1/forwarding/capabilities", { status: 404, times: refusals });
  await app.do.sending.sendComposerMessage();
  await until(() => arrived().length === 1);
  const [copy] = arrived();
  expect(copy?.forwardedFrom).toMatchObject({ message_id: messages[0]?.id, sender_id: PEOPLE.pavel.id });
  const headers = { Authorization: `Bearer ${server.mintSession(PEOPLE.marina.id).accessToken}` };
  expect(await (await fetch(`/api/v1/attachments/${copy?.attachments[0]?.id}`, { headers })).text()).toBe("данные");
  expect(server.requests(FORWARD)).toHaveLength(1 - refusals);
});

test.each([
  [true, CHATS.launch.id, "by reference"],
  [false, CHATS.launch.id, "as a link"],
  [true, TARGET, "as a link"],
])("a poll (anonymous: %s) goes to %s %s", async (anonymous, targetId, way) => {
  const { app, server, id, idOf, open, openChat } = await withGroup(1);
  await openChat(id);
  server.faults.prepare(POLL, { anonymous, options: [] });
  const polls = open().openWindow.messages.map((message) => ({ ...message, content_kind: "poll" as const }));
  await app.do.forwarding.stageForwardMessages(polls, targetId);
  await app.do.sending.sendComposerMessage();
  expect(server.requests(SEND).map(({ body }) => body)).toMatchObject([
    way === "as a link" ? { body: expect.stringContaining(idOf(1)) } : { body: "", forwarded_from_message_id: idOf(1) },
  ]);
});

test("a poll goes by reference also when its target is out of the list for a moment", async () => {
  const { app, server, id, open, openChat, list } = await withGroup(1);
  const target = server.createGroup({ title: "Цель", memberIds: [PEOPLE.marina.id, PEOPLE.pavel.id] });
  await until(() => list().byId.has(target.id));
  await openChat(id);
  server.faults.prepare(POLL, { anonymous: true, options: [] });
  const polls = open().openWindow.messages.map((message) => ({ ...message, content_kind: "poll" as const }));
  await app.do.forwarding.stageForwardMessages(polls, target.id);
  const reading = server.faults.hold(POLL, { times: 1 });
  const sent = app.do.sending.sendComposerMessage();
  const answer = await reading.next();
  app.do.conversations.removeFromList(target.id);
  answer.release();
  await sent;
  expect(server.requests(SEND).map(({ body }) => body)).toMatchObject([{ body: "" }]);
});

test("the server forwards only what the caller may read, to where they may write", async () => {
  const { server, id, idOf } = await withGroup(1);
  const forward = (userId: string, targetId: string) =>
    server.request(userId, `POST /v1/conversations/${targetId}/forwards`, {
      source_conversation_id: id,
      source_message_id: idOf(1),
    });
  await expect(forward(PEOPLE.olga.id, CHATS.launch.id)).rejects.toMatchObject({ status: 404 });
  await expect(forward(PEOPLE.pavel.id, CHATS.news.id)).rejects.toMatchObject({ status: 403 });
});
