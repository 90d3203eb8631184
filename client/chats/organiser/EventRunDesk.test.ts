import { expect, test } from "vitest";
import { EVENT_CHAT, ORGANISER_ID } from "../../../platform/messenger/resources/eventRuns/sampleEvent.ts";
import { PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { startClient, startServer } from "../../conversations/testing/runningClient.ts";
import { typedForms } from "../../frame/forms/useTyped.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { EventRunDesk } from "./EventRunDesk.ts";

async function openDesk() {
  const { server } = await startServer();
  const { app } = await startClient(server);
  const panel = { conversationId: EVENT_CHAT.id, spaceId: undefined, virtualUserId: ORGANISER_ID };
  const desk = new EventRunDesk(app, { type: "event-organizer", ...panel });
  await desk.open();
  const { forms, type } = app.resource(typedForms);
  return {
    server,
    desk,
    state: desk.store.getState,
    typed: () => forms.getState()[desk.form],
    type: (fields: { instructions?: string; recipients?: string }) => type(desk.form, fields),
    typeNotes: (text: string) =>
      type(desk.form, { notes: { text, base: desk.store.getState().run?.current_notes ?? "" } }),
    errorText: () => app.slice(statusLine).get().errorText,
  };
}

test("typed notes survive a save under way and a failed save, and an edit by the assistant replaces them", async () => {
  const { server, desk, state, typed, type, typeNotes, errorText } = await openDesk();
  typeNotes("Название: Встреча");
  const saving = desk.saveNotes();
  const instructions = "Дата: в среду";
  typeNotes("Название: Встреча\nДата: завтра");
  type({ instructions });
  await saving;
  await desk.applyInstructions(instructions);
  expect(state()).toMatchObject({
    run: { current_notes: "Название: Встреча\nДата: в среду" },
    workflow: null,
  });
  expect(typed()).toEqual({});

  server.faults.drop("PATCH /v1/event-runs/:run/notes");
  typeNotes("Другое");
  await desk.compile();
  expect(state()).toMatchObject({ workflow: { accepted: true } });
  expect(state().error).toContain("Не удалось сохранить заметки");
  await desk.saveNotes();
  expect(errorText(), "its page is not open").toContain("Не удалось сохранить заметки");
  expect(typed()?.notes).toMatchObject({ text: "Другое" });
  server.faults.clear();
  await desk.saveNotes();
  expect([typed()?.notes, state().run?.current_notes]).toEqual([undefined, "Другое"]);
});

test("a press on a page that was left open undoes none of a colleague's notes", async () => {
  const { server, desk, state, typeNotes } = await openDesk();
  const savesHers = (notes: string) =>
    server.request(PEOPLE.marina.id, `PATCH /v1/event-runs/${state().run?.id}/notes`, { notes });
  const notes = "Название: Встреча\nДата: завтра";
  await savesHers(notes);
  await desk.compile();
  await desk.follow();
  expect(state().run?.current_notes).toBe(notes);

  typeNotes(`${notes}\nМест: 5`);
  await savesHers(`Тема: чай\n${notes}`);
  await desk.compile();
  expect(state().run?.current_notes).toBe(`Тема: чай\n${notes}\nМест: 5`);
});

test("a further import counts everyone; the typed list stays while it has errors", async () => {
  const { desk, state, typed, type } = await openDesk();
  const recipients = "phone\n+79990000144\n+79990000143";
  type({ recipients });
  await desk.importRecipients(`${recipients}\n+7999`);
  expect(state().importResult).toMatchObject({ created_count: 1, duplicate_count: 1 });
  expect(state().run?.stats?.recipients_total).toBe(9);
  expect(typed()).toEqual({ recipients });
  await desk.importRecipients(recipients);
  expect(typed()?.recipients).toBeUndefined();
});

test("following a run that was deleted elsewhere creates no new one", async () => {
  const { server, desk, state } = await openDesk();
  const id = state().run?.id;
  await server.request(PEOPLE.marina.id, `DELETE /v1/event-runs/${id}`);
  await desk.refreshRecipients();
  expect(state()).toMatchObject({ run: { id }, error: "Не удалось обновить участников. Мероприятие не найдено." });
});
