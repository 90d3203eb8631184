import { expect, test } from "vitest";
import { EVENT_CHAT, ORGANISER_ID } from "../../../platform/messenger/resources/eventRuns/sampleEvent.ts";
import { PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { startClient, startServer } from "../../conversations/testing/runningClient.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { EventRunDesk, hasRivalNotes } from "./EventRunDesk.ts";

async function openDesk() {
  const { server, stored } = await startServer();
  const { app } = await startClient(server);
  const panel = { conversationId: EVENT_CHAT.id, spaceId: undefined, virtualUserId: ORGANISER_ID };
  const desk = new EventRunDesk(app, { type: "event-organizer", ...panel });
  await desk.open();
  const reopened = async () => {
    const next = new EventRunDesk(app, { type: "event-organizer", ...panel });
    await next.open();
    return next.store.getState();
  };
  const errorText = () => app.slice(statusLine).get().errorText;
  return { server, stored, desk, state: desk.store.getState, reopened, errorText };
}

test("typed notes survive a save under way, an edit by the assistant, a failed save and their page's end", async () => {
  const { server, desk, state, reopened, errorText } = await openDesk();
  const saving = desk.saveNotes();
  desk.store.setState({ notes: "Название: Встреча\nДата: завтра", instructions: "Дата: в среду" });
  await saving;
  await desk.applyInstructions();
  expect(state()).toMatchObject({ notes: "Название: Встреча\nДата: в среду", workflow: null, instructions: "" });

  server.faults.drop("PATCH /v1/event-runs/:run/notes");
  desk.store.setState({ notes: "Другое" });
  await desk.compile();
  expect(state()).toMatchObject({ notes: "Другое", workflow: { accepted: true } });
  expect(state().error).toContain("Не удалось сохранить заметки");
  await desk.saveNotes();
  expect(errorText(), "its page is not open").toContain("Не удалось сохранить заметки");
  await desk.open();
  expect(state()).toMatchObject({ notes: "Другое", error: "" });
  desk.store.setState({ instructions: "Дата: в пятницу" });
  expect(await reopened()).toMatchObject({ notes: "Другое", instructions: "Дата: в пятницу" });
  server.faults.clear();
  await desk.saveNotes();
  expect(await reopened()).toMatchObject({ notes: "Другое", run: { current_notes: "Другое" } });
});

test("what another tab has finished comes back neither here nor on the device", async () => {
  const { stored, desk, state } = await openDesk();
  desk.store.setState({ instructions: "Дата: в среду" });
  const [key = "", oldValue] = [...stored].find(([name]) => name.includes(":event:")) ?? [];
  stored.delete(key);
  window.dispatchEvent(Object.assign(new Event("storage"), { key, oldValue, newValue: null }));
  await desk.open();
  expect([state().instructions, stored.has(key)]).toEqual(["", false]);
});

test("notes that others have changed meanwhile are never replaced unseen", async () => {
  const { server, desk, state, reopened } = await openDesk();
  const write = (notes: string) =>
    server.request(PEOPLE.marina.id, `PATCH /v1/event-runs/${state().run?.id}/notes`, { notes });
  await write("Название: От Марины");
  await desk.compile();
  expect(state()).toMatchObject({
    error: "",
    notes: "Название: От Марины",
    run: { current_notes: "Название: От Марины" },
  });

  desk.store.setState({ notes: "Название: От Павла" });
  await write("Название: Чаепитие");
  await desk.saveNotes();
  expect(state()).toMatchObject({ notes: "Название: От Павла", run: { current_notes: "Название: Чаепитие" } });
  expect(state().error).toContain("изменили");
  const later = await reopened();
  expect(hasRivalNotes(later)).toBe(true);
  desk.exchangeNotes();
  expect(state().notes).toBe("Название: Чаепитие");
  desk.exchangeNotes();
  await desk.saveNotes();
  expect(await reopened()).toMatchObject({ error: "", run: { current_notes: "Название: От Павла" } });

  desk.store.setState({ notes: "Название: Ужин" });
  await write("Название: Обед");
  await desk.follow();
  desk.exchangeNotes();
  await desk.saveNotes();
  expect(state(), "who saves those of the others gives up the own").toMatchObject({
    notes: "Название: Обед",
    notesAside: "",
  });
});

test("a further import counts everyone in the list", async () => {
  const { desk, state } = await openDesk();
  await desk.importRecipients("phone\n+79990000144\n+79990000143");
  expect(state().importResult).toMatchObject({ created_count: 1, duplicate_count: 1 });
  expect(state().run?.stats?.recipients_total).toBe(9);
});

test("people are ticked off quicker than the server answers, and a refused tick is told", async () => {
  const { server, desk, state } = await openDesk();
  server.faults.refuse("PATCH /v1/event-runs/:run/recipients/:recipient", { times: 1 });
  const [refused, ...others] = state().recipients.filter(({ attended }) => !attended);
  const twice = [refused, ...others, others[0]].flatMap((recipient) => recipient ?? []);
  await Promise.all(twice.map((recipient) => desk.toggleAttendance(recipient)));
  expect(
    state()
      .recipients.filter(({ attended }) => !attended)
      .map(({ id }) => id),
  ).toEqual([refused?.id]);
  expect(state().error).toContain("Не удалось обновить участника");
});

test("following a run that was deleted elsewhere creates no new one", async () => {
  const { server, desk, state } = await openDesk();
  const id = state().run?.id;
  await server.request(PEOPLE.marina.id, `DELETE /v1/event-runs/${id}`);
  await desk.refreshRecipients();
  expect(state()).toMatchObject({ run: { id }, error: "Не удалось обновить участников. Мероприятие не найдено." });
});
