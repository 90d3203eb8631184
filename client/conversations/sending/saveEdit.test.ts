import { expect, test, vi } from "vitest";
import { CHATS, PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { composerField, composerState, composerText } from "../drafts/composerState.ts";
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
    typed: () => composerText(app).body,
    type: (body: string) => app.do.drafts.applyComposerSnapshot({ body, mentions: [] }),
    /** Tells what came of it. */
    async save() {
      const isSaved = await app.do.sending.editMessage();
      return [isSaved, bodies().at(-1)];
    },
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
  expect(composerText(restarted.app).body).toBe("");
});

test("an emptied edit stays one: the next letter is not for the draft under it", async () => {
  const { app, own, typed, type } = await editing();
  for (const body of ["", "О"]) type(body);
  expect([app.slice(composerState).get().composerEditingMessageId, typed()]).toEqual([own.id, "О"]);
  app.do.drafts.cancelMessageEdit();
  expect(typed()).toBe("");
});

test("of quick edits of one message the last one wins", async () => {
  const { app, server, bodies, type, save } = await editing();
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

test("the new words stand in the message at once, and the old ones again after a refusal", async () => {
  const { server, open, type, save } = await editing();
  server.faults.refuse("PATCH /v1/conversations/:id/messages/:message");
  const shown = () => open().openWindow.messages.at(-1);
  type("Опечатка");
  const saved = save();
  expect(shown()).toMatchObject({ body: "Опечатка", edited_at: expect.any(String) });
  await saved;
  expect(shown()).toMatchObject({ body: "Опечатко", edited_at: undefined });
});

test("an edit of a message outside the loaded history leaves the field at the press too", async () => {
  const { app, server, id, own, typed, type } = await editing();
  // As after a jump far up.
  app.slice(openConversation).set(({ openWindow }) => ({ openWindow: { ...openWindow, messages: [] } }));
  type("Опечатка");
  const held = server.faults.hold(HISTORY);
  const saving = app.do.sending.editMessage();
  type("Уже другое");
  (await held.next()).release();
  held.remove();
  const saved = () => server.messages(id).find((message) => message.id === own.id)?.body;
  expect([await saving, saved(), typed()]).toEqual([true, "Опечатка", "Уже другое"]);
});

test("an edit of a message that can no longer be edited says so, and keeps its text", async () => {
  const { app, own, typed, type, save, errorText } = await editing();
  type("Опечатка");
  app.do.messages.upsertMessage({ ...own, capabilities: { can_edit: false } });
  expect([await save(), typed()]).toEqual([[false, "Опечатко"], "Опечатка"]);
  expect(errorText()).toBe("Редактируемое сообщение относится к другому чату или больше недоступно.");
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
