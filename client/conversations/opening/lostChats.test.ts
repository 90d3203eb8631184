import { describe, expect, onTestFinished, test, vi } from "vitest";
import { CHATS, PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { typedKey } from "../../core/storage/webStorage.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { draftOf } from "../drafts/composerDraft.ts";
import { composerContent, composerState } from "../drafts/composerState.ts";
import { draftStore } from "../drafts/draftStore.ts";
import { findConversation } from "../list/conversationList.ts";
import { rescueFromLostChats } from "../sending/lostChats.ts";
import { outbox } from "../sending/outbox.ts";
import { pollDraftKey } from "../sending/pollDraftKey.ts";
import { startClient, startServer, until } from "../testing/runningClient.ts";

const { pavel, marina } = PEOPLE;
const SEND = "POST /v1/conversations/:id/messages";

/** Pavel writes in Marina's group, where a message of his has failed. */
async function writing() {
  const { server, stored } = await startServer();
  const { id } = server.createGroup({ title: "Ремонт", memberIds: [marina.id, pavel.id], history: 3 });
  const client = await startClient(server);
  const { app, openChat, send, open } = client;
  const notices: string[] = [];
  app.slice(statusLine).store.subscribe(({ notice }, before) => {
    if (notice && notice !== before.notice) notices.push(notice.text);
  });
  await openChat(id);
  server.faults.drop(SEND, { times: 1 });
  await send("Не дошло");
  const type = (body: string) => app.do.drafts.applyComposerSnapshot({ body, mentions: [] });
  type("Недописано");
  return {
    ...client,
    server,
    stored,
    id,
    type,
    notices,
    remove: () => server.request(marina.id, `DELETE /v1/conversations/${id}/members/${pavel.id}`),
    add: () => server.request(marina.id, `POST /v1/conversations/${id}/members`, { member_ids: [pavel.id] }),
    text: () => app.resource(composerContent).snapshot.body,
    last: () => open().openWindow.messages.at(-1),
  };
}

test.each(["heard of at once", "not heard of before the next connection"])(
  "what was written in a chat that is taken away waits there for its return; its end is told once, when %s",
  async (way) => {
    const { app, server, id, open, openChat, text, last, notices, remove, add } = await writing();
    const isHeard = way === "heard of at once";
    if (!isHeard) server.goOffline();
    await remove();
    if (!isHeard) {
      server.goOnline();
      server.sockets.refuse();
      app.do.realtime.scheduleRefresh("all");
    }
    await until(() => open().activeConversationId === "");
    await until(() => notices.length > 0);
    expect([notices, text()]).toEqual([["Чат больше недоступен"], ""]);

    await add();
    server.sockets.accept();
    await app.do.listLoading.fetchConversationList();
    await openChat(id);
    expect([text(), last()?.body, last()?.delivery_status]).toEqual(["Недописано", "Не дошло", "failed"]);
    expect(await app.do.sending.resendFailedMessage(last()?.id ?? "")).toBe(true);
    expect(server.messages(id).at(-1)?.body).toBe("Не дошло");
  },
);

test.each(["before", "after"])(
  "what a lost chat refused %s word of its loss goes by one press, in order",
  async (time) => {
    const { app, server, id, open, openChat, send, last, remove, add } = await writing();
    server.sockets.refuse();
    server.sockets.cut();
    await remove();
    const sent = ["Раз", "Два"].map(send);
    if (time === "before") await Promise.all(sent);
    app.do.opening.removeConversationLocally(id);
    await Promise.all(sent);
    expect(app.slice(statusLine).get().errorText).toBe(time === "before" ? "Чат не найден." : "");

    await add();
    server.sockets.accept();
    await app.do.listLoading.fetchConversationList();
    await openChat(id);
    await until(
      () => open().openWindow.messages.filter((message) => message.delivery_status === "failed").length === 3,
    );
    expect(await app.do.sending.resendFailedMessage(last()?.id ?? "")).toBe(true);
    expect(server.messages(id).slice(-3)).toMatchObject([{ body: "Не дошло" }, { body: "Раз" }, { body: "Два" }]);
  },
);

test("what was written in a chat that stays gone waits among the saved ones after a day", async () => {
  const { app, server, id, stored, drafts, remove } = await writing();
  server.faults.drop(SEND, { times: 1 });
  const poll = { question: "Когда?", options: ["Сегодня", "Завтра"] };
  await app.do.sending.sendMessage(id, { kind: "poll", poll });
  await app.do.drafts.saveComposerDraftNow();
  stored.set(pollDraftKey(pavel.id, id), JSON.stringify({ draft: { question: "Обед?", options: ["Да", ""] } }));
  const notes = { text: "# План\n- [ ] Чужое\n- [ ] Моё", base: { markdown: "# План\n- [ ] Чужое" } };
  stored.set(typedKey(pavel.id, `memo:${id}`), JSON.stringify(notes));
  stored.set(typedKey(pavel.id, `form:chatPlan:${id}`), JSON.stringify({ typed: { description: "Повестка" } }));
  await remove();
  await until(() => !findConversation(app, id));
  const writtenIn = (runtime: AppRuntime, chatId: string) => {
    const unsent = runtime.resource(outbox).messagesOf(chatId);
    return [...unsent, ...runtime.resource(draftStore).draftsUnder(chatId)].map(({ body }) => body);
  };
  const failed = ["Не дошло", "📊 Когда?\n1. Сегодня\n2. Завтра"];
  app.stop();
  const soon = await startClient(server, { drafts });
  const otherTab = await startClient(server, { drafts });
  await rescueFromLostChats(soon.app);
  expect(writtenIn(soon.app, id)).toEqual([...failed, "Недописано"]);
  await soon.app.do.drafts.replaceDraft(CHATS.saved.id, draftOf({ body: "Моло", mentions: [] }));
  soon.app.stop();

  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 25 * 60 * 60_000 });
  onTestFinished(() => void vi.useRealTimers());
  const { app: later } = await startClient(server, { drafts });
  void rescueFromLostChats(later);
  await until(() => later.slice(statusLine).get().notice?.text.includes("Избранном"));
  // Where something is being typed, the next letter belongs to that.
  const rescued = [...failed, "Недописано\n\nПовестка\n\n- [ ] Моё\n\n📊 Обед?\n1. Да\n\nМоло"];
  expect([id, CHATS.saved.id].map((chatId) => writtenIn(later, chatId))).toEqual([[], rescued]);
  expect([...stored.keys()].filter((key) => key.includes(id))).toEqual([]);
  // A tab that has read them before must not bring them a second time.
  await rescueFromLostChats(otherTab.app);
  expect((await drafts.loadUserDrafts(pavel.id)).map(({ draft }) => draft.body)).toEqual(rescued.slice(-1));
  // There are no polls among the saved messages.
  expect(
    later
      .resource(outbox)
      .messagesOf(CHATS.saved.id)
      .some((message) => message.pending_poll),
  ).toBe(false);
});

test("a half-written poll goes with the chat that the user gives up", async () => {
  const { app, id, stored } = await writing();
  const key = pollDraftKey(pavel.id, id);
  stored.set(key, JSON.stringify({ draft: { question: "Обед?" } }));
  app.do.opening.removeConversationLocally(id, { isGivenUp: true });
  await until(() => !stored.has(key));
});

test.each([
  { typed: "Опечатка, исправлено", draft: "", left: "Опечатка, исправлено" },
  { typed: "Опечатка, исправлено", draft: "Привет", left: "Привет\n\nОпечатка, исправлено" },
  { typed: "Опечатко", draft: "Привет", left: "Привет" },
])("an edit whose message is deleted leaves %o", async ({ typed, draft, left }) => {
  const { app, server, id, open, text, type, notices } = await writing();
  type("");
  const own = server.post(pavel.id, id, "Опечатко");
  await until(() => open().openWindow.messages.some((message) => message.id === own.id));
  type(draft);
  app.do.drafts.startMessageEdit(own);
  type(typed);
  await server.request(marina.id, `DELETE /v1/conversations/${id}/messages/${own.id}?scope=all`);
  await until(() => app.slice(composerState).get().composerEditingMessageId === "");
  expect(text()).toBe(left);
  expect(notices).toEqual(typed === own.body ? [] : ["Сообщение удалено. Ваш текст остался в поле ввода."]);
});

test("an edit that was left goes above what is typed by now, whose end keeps the caret", async () => {
  const { app, server, id, open, text, type } = await writing();
  const [own, other] = ["Опечатко", "Другое"].map((body) => server.post(pavel.id, id, body));
  if (!own || !other) return expect.unreachable();
  await until(() => open().openWindow.messages.some((message) => message.id === other.id));
  app.do.drafts.startMessageEdit(own);
  type("Опечатка");
  app.do.drafts.startMessageEdit(other);
  app.do.drafts.cancelMessageEdit();
  await server.request(marina.id, `DELETE /v1/conversations/${id}/messages/${own.id}?scope=all`);
  await until(() => text() !== "Недописано");
  expect(text()).toBe("Опечатка\n\nНедописано");
});

describe("the first Enter after an edited message was deleted", () => {
  const edited = "Опечатка, исправлено";

  /** In the middle of an edit; the colleague then deletes its message. */
  async function editing() {
    const client = await writing();
    const { app, server, id, open, type } = client;
    type("");
    const own = server.post(pavel.id, id, "Опечатко");
    await until(() => open().openWindow.messages.some((message) => message.id === own.id));
    app.do.drafts.startMessageEdit(own);
    type(edited);
    return {
      ...client,
      deleteEdited: () => server.request(marina.id, `DELETE /v1/conversations/${id}/messages/${own.id}?scope=all`),
      postedSince: () =>
        server
          .messages(id)
          .slice(3)
          .map(({ body }) => body),
    };
  }

  test.each([
    { then: "at once", typed: [], isHeld: true },
    { then: "after another correction", typed: ["Опечатка исправлена"], isHeld: true },
    { then: "of a new text", typed: ["", "Уже о другом"], isHeld: false },
  ])("sends nothing that was meant to be saved: $then", async ({ typed, isHeld }) => {
    const { app, type, text, notices, deleteEdited, postedSince } = await editing();
    await deleteEdited();
    await until(() => notices.length > 0);
    typed.forEach(type);
    expect(await app.do.sending.sendComposerMessage()).toBe(!isHeld);
    if (isHeld) {
      await until(() => notices.at(-1)?.startsWith("Править уже нечего."));
      expect([text(), postedSince()]).toEqual([typed.at(-1) ?? edited, []]);
      await app.do.sending.sendComposerMessage();
    }
    expect([text(), postedSince()]).toEqual(["", [typed.at(-1) ?? edited]]);
  });

  test("says so too when that happened behind another chat", async () => {
    const { app, server, id, openChat, text, notices, deleteEdited, postedSince } = await editing();
    await openChat(server.createGroup({ title: "Другой", memberIds: [pavel.id] }).id);
    await deleteEdited();
    await until(() => app.resource(draftStore).getConversation(id));
    await openChat(id);
    expect([text(), await app.do.sending.sendComposerMessage(), postedSince()]).toEqual([edited, false, []]);
    await until(() => notices.at(-1)?.startsWith("Править уже нечего."));
  });
});
