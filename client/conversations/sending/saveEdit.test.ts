import { expect, test, vi } from "vitest";
import { CHATS, PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { composerContent, composerField, composerState } from "../drafts/composerState.ts";
import { openConversation } from "../history/openConversation.ts";
import { HISTORY, startClient, until, withGroup } from "../testing/runningClient.ts";
import { insertQuote } from "./insertQuote.ts";

const { pavel } = PEOPLE;

/** Pavel edits his last message. */
async function editing() {
  const client = await withGroup(1);
  const { app, server, id, openChat, bodies } = client;
  const own = server.post(pavel.id, id, "Опечатко");
  await openChat(id);
  app.do.drafts.startMessageEdit(own);
  return {
    ...client,
    own,
    typed: () => app.resource(composerContent).snapshot.body,
    type: (body: string) => app.do.drafts.applyComposerSnapshot({ body, mentions: [] }),
    /** Tells what came of it. */
    async save() {
      const isSaved = await app.do.sending.editMessage();
      return [isSaved, bodies().at(-1)];
    },
    saveElsewhere: (body: string) =>
      server.request(pavel.id, `PATCH /v1/conversations/${id}/messages/${own.id}`, { body }),
  };
}

test("an edit in which nothing was changed ends with the look into another chat, and with the page", async () => {
  const { app, server, id, drafts, openChat, typed } = await editing();
  await openChat(CHATS.duty.id);
  await openChat(id);
  expect([app.slice(composerState).get().composerEditingMessageId, typed()]).toEqual(["", ""]);

  app.do.drafts.editLastMessage();
  await app.do.drafts.saveComposerDraftNow();
  const restarted = await startClient(server, { drafts });
  await restarted.openChat(id);
  expect(restarted.app.resource(composerContent).snapshot.body).toBe("");
});

test("an edit asks before it replaces what was saved in another tab, but not what was saved here", async () => {
  const { app, server, bodies, type, save, saveElsewhere } = await editing();
  // Emptied first, as by whoever writes it anew.
  type("");
  type("Отсюда");
  await saveElsewhere("Оттуда");
  await until(() => bodies().includes("Оттуда"));
  expect(await save()).toEqual([false, "Оттуда"]);
  await until(() => app.slice(statusLine).get().notice?.text.includes("изменилось"));
  expect(await save()).toEqual([true, "Отсюда"]);

  const answer = server.faults.hold("PATCH /v1/conversations/:id/messages/:message", { times: 1 });
  const correct = (body: string) => {
    app.do.drafts.editLastMessage();
    type(body);
    return save();
  };
  void correct("Раз");
  await until(() => bodies().includes("Раз"));
  void correct("Два");
  const last = correct("Три");
  answer.remove();
  expect(await last).toEqual([true, "Три"]);
});

test("an edit of a message outside the loaded history leaves the field at the press too, and asks when it must", async () => {
  const { app, server, id, own, typed, type, saveElsewhere, errorText } = await editing();
  // As after a jump far up.
  app.slice(openConversation).set(({ openWindow }) => ({ openWindow: { ...openWindow, messages: [] } }));
  const saved = () => server.messages(id).find((message) => message.id === own.id)?.body;
  const { editMessage } = app.do.sending;
  type("Опечатка");
  const held = server.faults.hold(HISTORY);
  const saving = editMessage();
  type("Уже другое");
  (await held.next()).release();
  held.remove();
  expect([await saving, saved(), typed()]).toEqual([true, "Опечатка", "Уже другое"]);

  app.do.drafts.startMessageEdit({ ...own, body: "Опечатка" });
  type("Отсюда");
  await saveElsewhere("Оттуда");
  expect([await editMessage(), saved(), typed()]).toEqual([false, "Оттуда", "Отсюда"]);
  expect(errorText()).toContain("изменилось");
  expect([await editMessage(), saved(), typed()]).toEqual([true, "Отсюда", "Уже другое"]);
});

test("an edit makes room for a quotation, which is the beginning of an answer", async () => {
  const { app, server, id, idOf, typed, type, bodies } = await editing();
  type("Опечатка");
  vi.stubGlobal("requestAnimationFrame", () => 0);
  const appendQuote = (text: string) => type(`${typed()}> ${text}\n\nДа`);
  app.resource(composerField).take({ appendQuote, focus() {}, insertText() {}, replaceContent() {} });
  await insertQuote(app, "Сообщение 1", idOf(1));
  await app.do.sending.sendComposerMessage();
  expect(server.messages(id).at(-1)?.body).toMatch(/^> .*Сообщение 1\n\nДа$/);
  expect([bodies().at(-2), app.slice(composerState).get().unsavedEditIds.length]).toEqual(["Опечатко", 1]);
});
