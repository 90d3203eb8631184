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
    typedNotes: () => forms.getState()[desk.form]?.notes,
    typeNotes: (notes: string) => type(desk.form, { notes }),
    errorText: () => app.slice(statusLine).get().errorText,
  };
}

test("typed notes survive a save under way and a failed save, and an edit by the assistant replaces them", async () => {
  const { server, desk, state, typedNotes, typeNotes, errorText } = await openDesk();
  const saving = desk.saveNotes();
  typeNotes("Название: Встреча\nДата: завтра");
  desk.store.setState({ instructions: "Дата: в среду" });
  await saving;
  await desk.applyInstructions();
  expect(state()).toMatchObject({
    run: { current_notes: "Название: Встреча\nДата: в среду" },
    workflow: null,
    instructions: "",
  });
  expect(typedNotes()).toBeUndefined();

  server.faults.drop("PATCH /v1/event-runs/:run/notes");
  typeNotes("Другое");
  await desk.compile();
  expect(state()).toMatchObject({ workflow: { accepted: true } });
  expect(state().error).toContain("Не удалось сохранить заметки");
  await desk.saveNotes();
  expect(errorText(), "its page is not open").toContain("Не удалось сохранить заметки");
  expect(typedNotes()).toBe("Другое");
  server.faults.clear();
  await desk.saveNotes();
  expect([typedNotes(), state().run?.current_notes]).toEqual([undefined, "Другое"]);
});

test("a further import counts everyone in the list", async () => {
  const { desk, state } = await openDesk();
  await desk.importRecipients("phone\n+79990000144\n+79990000143");
  expect(state().importResult).toMatchObject({ created_count: 1, duplicate_count: 1 });
  expect(state().run?.stats?.recipients_total).toBe(9);
});

test("following a run that was deleted elsewhere creates no new one", async () => {
  const { server, desk, state } = await openDesk();
  const id = state().run?.id;
  await server.request(PEOPLE.marina.id, `DELETE /v1/event-runs/${id}`);
  await desk.refreshRecipients();
  expect(state()).toMatchObject({ run: { id }, error: "Не удалось обновить участников. Мероприятие не найдено." });
});
