import { expect, test } from "vitest";
import { PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { until, withGroup } from "../../conversations/testing/runningClient.ts";
import { memoFeature } from "./feature.ts";
import { typedForms } from "../../frame/forms/useTyped.ts";
import { changeMemo, chatMemo, memoEdit, memoForm } from "./memoState.ts";

async function withMemo() {
  const client = await withGroup(1);
  const { app, server, id } = client;
  app.add(memoFeature);
  server.settings.answerPace = 0.2;
  await client.openChat(id);
  await app.do.memo.loadConversationMemo(id);
  const state = () => ({ ...chatMemo(app, id), edit: memoEdit(app, id) });
  return {
    ...client,
    state,
    type(text: string) {
      changeMemo(app, id, { mode: "edit" });
      app.resource(typedForms).type(memoForm(id), { text, base: state().memo?.markdown });
    },
  };
}

test("a save whose answer was lost ends as saved", async () => {
  const { app, server, id, state, type } = await withMemo();
  server.faults.drop("PUT /v1/conversations/:id/memo", { lose: "answer" });
  type("# Факты\nМоё");
  await app.do.memo.saveMemo(id);
  await until(() => state().memo?.markdown === "# Факты\nМоё");
  expect(state()).toMatchObject({ edit: undefined, mode: "view", error: "" });
});

test("whoever typed on during an outage goes on from what was stored", async () => {
  const { app, server, id, state, type } = await withMemo();
  const outage = server.faults.drop("PUT /v1/conversations/:id/memo", { lose: "answer" });
  type("# Факты\nМоё");
  const saving = app.do.memo.saveMemo(id);
  await until(() => state().saving);
  app.resource(typedForms).type(memoForm(id), { text: "# Факты\nЕщё\nМоё!" });
  await saving;
  outage.remove();
  await app.do.memo.saveMemo(id);
  expect(state().memo?.markdown).toBe("# Факты\nЕщё\nМоё!");
});

test.each([
  ["during a save", "# Факты\nМоё\nЕщё\nЧужое"],
  ["right after it", "# Факты\nМоё\nЧужое\nЕщё"],
])("what was typed %s joins a colleague's lines, each once", async (when, joined) => {
  const { app, server, id, state, type } = await withMemo();
  type("# Факты\nМоё");
  const saving = app.do.memo.saveMemo(id);
  await until(() => state().saving);
  if (when === "during a save") app.resource(typedForms).type(memoForm(id), { text: "# Факты\nМоё\nЕщё" });
  await until(() => state().memo?.markdown === "# Факты\nМоё");
  const theirs = { markdown: "# Факты\nМоё\nЧужое", base_revision: state().memo?.revision };
  await server.request(PEOPLE.marina.id, `PUT /v1/conversations/${id}/memo`, theirs);
  await until(() => state().memo?.markdown === theirs.markdown);
  if (when === "right after it") type(`${theirs.markdown}\nЕщё`);
  await saving;
  await app.do.memo.saveMemo(id);
  expect(state().memo?.markdown).toBe(joined);
});

test("blanks at the end are no edit, and don't hide what a colleague saves", async () => {
  const { server, id, state, type } = await withMemo();
  type(`${state().memo?.markdown}\n `);
  await server.request(PEOPLE.marina.id, `PUT /v1/conversations/${id}/memo`, { markdown: "Чужое", base_revision: 0 });
  await until(() => state().memo?.markdown === "Чужое");
  expect(state()).toMatchObject({ edit: undefined, mode: "edit" });
});

test("of two who save other lines at once, the later is saved right after, and may type on", async () => {
  const { app, server, id, state, type } = await withMemo();
  server.settings.answerPace = 5;
  const markdown = state().memo?.markdown ?? "";
  type(`Моё\n${markdown}`);
  const theirs = { markdown: `${markdown}Чужое`, base_revision: 0 };
  await server.request(PEOPLE.marina.id, `PUT /v1/conversations/${id}/memo`, theirs);
  const saving = app.do.memo.saveMemo(id);
  await until(() => state().edit?.sent?.length === 2);
  // The field does not show the colleague's line yet.
  app.resource(typedForms).type(memoForm(id), { text: `Моё\nЕщё\n${markdown}` });
  await saving;
  expect(state().memo?.markdown).toBe(`Моё\n${markdown}Чужое`);
  await app.do.memo.saveMemo(id);
  expect(state()).toMatchObject({ edit: undefined, memo: { markdown: `Моё\nЕщё\n${markdown}Чужое` }, error: "" });
});

test("a save that lost the race in the queue keeps its text, and its failure goes once it is saved", async () => {
  const { app, server, id, state, type } = await withMemo();
  server.settings.answerPace = 5;
  type("Моё");
  await server.request(PEOPLE.marina.id, `PUT /v1/conversations/${id}/memo`, { markdown: "Чужое", base_revision: 0 });
  await app.do.memo.saveMemo(id);
  expect(state()).toMatchObject({ edit: { text: "Моё" }, memo: { markdown: "Чужое" } });

  server.settings.answerPace = 0.2;
  await app.do.memo.saveMemo(id, true);
  await until(() => state().operations?.length === 0);
  expect(state().memo?.markdown).toBe("Моё");
});

test("a save that can no longer go through leaves the queue at its retry, and its text stays", async () => {
  const { app, server, id, state, type } = await withMemo();
  server.settings.answerPace = 5;
  type("Моё");
  await server.request(PEOPLE.marina.id, `PUT /v1/conversations/${id}/memo`, { markdown: "Чужое", base_revision: 0 });
  await app.do.memo.saveMemo(id);
  expect(state().operations).toMatchObject([{ status: "failed" }]);

  for (const failed of state().operations ?? []) await app.do.memo.retryMemoOperation(failed);
  expect(state()).toMatchObject({ operations: [], edit: { text: "Моё" }, error: expect.stringContaining("заново") });
});

test("an addition from the thread that fails in the queue says so in the thread", async () => {
  const { app, id, post, errorText } = await withMemo();
  const source = { conversationId: id, messageIds: [post("Конверты #сбой").id], mode: "ai" } as const;
  expect(await app.do.memo.appendMessagesToMemo(source, "plan")).toBe("");
  await until(() => errorText().startsWith("Не удалось обновить заметки"));
});

test("a save that is refused after its page was left says so, and keeps the text", async () => {
  const { app, server, id, state, type, errorText } = await withMemo();
  server.faults.refuse("PUT /v1/conversations/:id/memo", { message: "Заметки заняты." });
  type("Моё");
  app.do.navigation.openDetailsPanel({ type: "conversation-memo", conversationId: id });
  await app.do.memo.saveMemo(id);
  expect([state().error, errorText()]).toEqual(["Заметки заняты.", ""]);
  const saving = app.do.memo.saveMemo(id);
  app.do.navigation.closeDetailsPanel();
  await saving;
  expect([errorText(), state().edit?.text]).toEqual(["Заметки заняты.", "Моё"]);
});
