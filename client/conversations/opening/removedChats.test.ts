import { expect, test } from "vitest";
import { PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { composerState, composerText } from "../drafts/composerState.ts";
import { startClient, startServer, until } from "../testing/runningClient.ts";

const { pavel, marina } = PEOPLE;
const SEND = "POST /v1/conversations/:id/messages";

/** Pavel writes in Marina's group, where a message of his has failed. */
async function writing() {
  const { server } = await startServer();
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
    id,
    type,
    notices,
    remove: () => server.request(marina.id, `DELETE /v1/conversations/${id}/members/${pavel.id}`),
    add: () => server.request(marina.id, `POST /v1/conversations/${id}/members`, { member_ids: [pavel.id] }),
    text: () => composerText(app).body,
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
  const told = typed === own.body ? "" : "Сообщение удалено. Ваш текст остался в поле ввода.";
  await until(() => notices.join() === told);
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
