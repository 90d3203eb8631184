import { describe, expect, test } from "vitest";
import { CHATS, PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { composerContent } from "../../conversations/drafts/composerState.ts";
import { failedSends } from "../../conversations/sending/outbox.ts";
import { startClient, startServer } from "../../conversations/testing/runningClient.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { schedule } from "../composerArea/commands/schedule.ts";
import { composerView } from "../composerArea/composerView.ts";
import { createEditHandlers } from "../composerArea/editHandlers.ts";
import { scheduledEditId } from "./scheduledEdit.ts";
import {
  cancelScheduledMessage,
  openSchedulePlanner,
  saveScheduledMessage,
  saveScheduleEdit,
  schedulePlanner,
  startScheduleEdit,
} from "./schedulePlanner.ts";

const CREATE = "POST /v1/conversations/:id/scheduled-messages";
const SEND = "POST /v1/conversations/:id/messages";
const LIST = "GET /v1/conversations/:id/scheduled-messages";

async function withPlanner() {
  const { server } = await startServer();
  const { app, openChat } = await startClient(server);
  const type = (body: string) => app.do.drafts.applyComposerSnapshot({ body, mentions: [] });

  async function visit(id: string) {
    await openChat(id);
    openSchedulePlanner(app, id);
  }
  await visit(CHATS.launch.id);
  app.slice(composerView).set({ openPanel: schedule.id });
  type("Планёрка");
  const planner = () => app.slice(schedulePlanner).get();
  return { server, app, type, visit, planner, typed: () => app.resource(composerContent).snapshot.body };
}

test("a late answer takes the text from its own chat, and nothing from the one that is open by then", async () => {
  const { server, app, type, visit, planner, typed } = await withPlanner();
  const held = server.faults.hold(CREATE);
  const saving = saveScheduledMessage(app);
  await visit(CHATS.duty.id);
  type("Чужой черновик");
  held.remove();
  await saving;
  expect([typed(), planner().queue, planner().isChanging]).toEqual(["Чужой черновик", null, false]);
  await visit(CHATS.launch.id);
  expect(typed()).toBe("");
});

test("a chosen time waits for whoever comes back by the chat's row, and is for no other chat", async () => {
  const { app, visit, planner } = await withPlanner();
  const sendAt = "2099-01-01T10:30";
  app.slice(schedulePlanner).set({ sendAt });
  await visit(CHATS.launch.id);
  expect(planner().sendAt).toBe(sendAt);
  await visit(CHATS.duty.id);
  expect(planner().sendAt).not.toBe(sendAt);
  await visit(CHATS.launch.id);
  expect(planner().sendAt).toBe(sendAt);
  await saveScheduledMessage(app);
  await visit(CHATS.duty.id);
  await visit(CHATS.launch.id);
  expect(planner().sendAt).not.toBe(sendAt);
});

test("a failure keeps the text, a double press schedules once, and newer words stay", async () => {
  const { server, app, type, planner, typed } = await withPlanner();
  const refused = () => app.slice(failedSends).get().latest[CHATS.launch.id]?.body;
  server.faults.refuse(SEND, { status: 400, times: 1 });
  await app.do.sending.sendComposerMessage();
  server.faults.refuse(CREATE, { status: 500, times: 1 });
  await saveScheduledMessage(app);
  expect([typed(), planner().error !== "", refused()]).toEqual(["Планёрка", true, "Планёрка"]);

  const presses = [saveScheduledMessage(app), saveScheduledMessage(app)];
  type("Уже другое");
  await Promise.all(presses);
  expect([typed(), planner().queue?.map(({ body }) => body)]).toEqual(["Уже другое", ["Планёрка"]]);
  expect(refused()).toBeUndefined();
});

test.each(["at once", "only later"])(
  "a text whose answer was lost is queued once, when the queue can be read %s",
  async (when) => {
    const { server, app, planner, typed } = await withPlanner();
    server.faults.drop(CREATE, { lose: "answer" });
    if (when === "only later") server.faults.refuse(LIST, { status: 500 });
    await saveScheduledMessage(app);
    expect(planner().error === "").toBe(when === "at once");
    server.faults.clear();
    await saveScheduledMessage(app);
    expect([typed(), planner().queue?.map(({ body }) => body)]).toEqual(["", ["Планёрка"]]);
  },
);

describe("a scheduled message that is being changed", () => {
  async function withEdit() {
    const all = await withPlanner();
    const { app, type, planner } = all;
    const mention = { user_id: PEOPLE.marina.id, label: "Марина", start: 10, end: 17 };
    app.do.drafts.setComposerText("Планёрка, @Марина", [mention]);
    app.slice(schedulePlanner).set({ sendAt: "2099-01-01T10:30", frequency: "weekly" });
    await saveScheduledMessage(app);
    type("Черновик");
    const scheduled = planner().queue?.[0] ?? expect.unreachable();
    startScheduleEdit(app, scheduled);
    const change = () => app.do.drafts.setComposerText("Новая планёрка, @Марина", [{ ...mention, start: 16, end: 23 }]);
    return { ...all, scheduled, change };
  }

  test("is saved at its time with its mentions by Enter, and the former draft comes back", async () => {
    const { app, visit, planner, typed, scheduled, change } = await withEdit();
    change();
    // Neither another chat nor a new planner costs it.
    await visit(CHATS.duty.id);
    await visit(CHATS.launch.id);
    expect(typed()).toBe("Новая планёрка, @Марина");
    await saveScheduleEdit(app);
    expect(typed()).toBe("Черновик");
    expect(planner().queue).toEqual([
      { ...scheduled, body: "Новая планёрка, @Марина", mentions: [expect.objectContaining({ start: 16, end: 23 })] },
    ]);
  });

  test("leaves the field to the next words at once, also before its time is known", async () => {
    const { server, app, type, visit, planner, typed, change } = await withEdit();
    change();
    await visit(CHATS.duty.id);
    await visit(CHATS.launch.id);
    const queue = server.faults.hold(LIST);
    const saving = saveScheduleEdit(app);
    type("Дальше");
    queue.remove();
    await saving;
    expect([typed(), planner().queue?.[0]?.body]).toEqual(["Дальше", "Новая планёрка, @Марина"]);
  });

  test("waits in its chat, and says so, when another is open once the code for its Enter has come", async () => {
    const { app, type, visit, typed, scheduled, change } = await withEdit();
    change();
    await visit(CHATS.duty.id);
    type("Чужой черновик");
    await createEditHandlers(app).saveScheduleEdit(CHATS.launch.id, scheduledEditId(scheduled.id));
    expect([typed(), app.slice(statusLine).get().notice?.text]).toEqual([
      "Чужой черновик",
      expect.stringContaining("не изменено"),
    ]);
    await visit(CHATS.launch.id);
    expect(typed()).toBe("Новая планёрка, @Марина");
  });

  test.each(["goes out or is cancelled elsewhere", "is cancelled here"])(
    "leaves a text behind when it %s, and an untouched one goes",
    async (end) => {
      const { server, app, planner, typed, scheduled, change } = await withEdit();
      const path = `DELETE /v1/conversations/${CHATS.launch.id}/scheduled-messages/`;
      const remove = async (id: string) => {
        if (end === "is cancelled here") return cancelScheduledMessage(app, id);
        await server.request(PEOPLE.pavel.id, path + id);
        await saveScheduleEdit(app);
      };
      change();
      await remove(scheduled.id);
      expect([typed(), planner().queue]).toEqual(["Черновик\n\nНовая планёрка, @Марина", []]);
      expect(app.resource(composerContent).snapshot.mentions).toMatchObject([{ start: 26, end: 33 }]);

      await saveScheduledMessage(app);
      startScheduleEdit(app, planner().queue?.[0] ?? expect.unreachable());
      await remove(planner().queue?.[0]?.id ?? "");
      expect([typed(), planner().queue]).toEqual(["", []]);
    },
  );

  test("leaves a text behind that a repeated send does not take away", async () => {
    const { server, app, type, planner, typed, scheduled, change } = await withEdit();
    const { drafts, sending } = app.do;
    drafts.cancelMessageEdit();
    server.faults.refuse(SEND, { status: 403, times: 1 });
    type("Отклонено");
    await sending.sendComposerMessage();
    startScheduleEdit(app, scheduled);
    change();
    await cancelScheduledMessage(app, scheduled.id);
    const left = "Отклонено\n\nНовая планёрка, @Марина";
    expect([typed(), planner().queue]).toEqual([left, []]);

    const failed = app.slice(failedSends).get().latest[CHATS.launch.id];
    expect(await sending.resendFailedMessage(failed?.id ?? "")).toBe(true);
    expect(typed()).toBe(left);
    await sending.sendComposerMessage();
    expect([typed(), server.messages(CHATS.launch.id).at(-1)?.body]).toEqual(["", left]);
  });
});
