import { describe, expect, test, vi } from "vitest";
import { CHATS, PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { composerText } from "../../conversations/drafts/composerState.ts";
import { startClient, startServer } from "../../conversations/testing/runningClient.ts";
import { askToConfirm } from "../../look/overlays/questions.tsx";
import { scheduledFeature } from "./feature.ts";
import { schedulePlanner } from "./plannerState.ts";
import {
  cancelScheduledMessage,
  createSchedulingHandlers,
  openSchedulePlanner,
  saveScheduledMessage,
  startScheduleEdit,
} from "./schedulePlanner.ts";

vi.mock("../../look/overlays/questions.tsx", () => ({ askToConfirm: vi.fn() }));

const CREATE = "POST /v1/conversations/:id/scheduled-messages";
const LIST = "GET /v1/conversations/:id/scheduled-messages";

async function withPlanner() {
  const { server } = await startServer();
  const { app, openChat } = await startClient(server);
  app.add(scheduledFeature);
  const type = (body: string) => app.do.drafts.applyComposerSnapshot({ body, mentions: [] });

  async function visit(id: string) {
    await openChat(id);
    openSchedulePlanner(app);
  }
  await visit(CHATS.launch.id);
  type("Планёрка");
  const planner = () => app.slice(schedulePlanner).get();
  return { server, app, type, visit, planner, typed: () => composerText(app).body };
}

test("a late answer takes the text from its own chat, and nothing from the one that is open by then", async () => {
  const { server, app, type, visit, planner, typed } = await withPlanner();
  app.slice(schedulePlanner).set({ sendAt: "2099-01-01T10:30" });
  const held = server.faults.hold(CREATE);
  const saving = saveScheduledMessage(app);
  await visit(CHATS.duty.id);
  type("Чужой черновик");
  held.remove();
  await saving;
  expect([typed(), planner().queue, planner().isChanging]).toEqual(["Чужой черновик", null, false]);
  expect(planner().sendAt).not.toMatch("2099");
  await visit(CHATS.launch.id);
  expect(typed()).toBe("");
});

test("a failure keeps the text, a double press schedules once, and newer words stay", async () => {
  const { server, app, type, planner, typed } = await withPlanner();
  server.faults.refuse(CREATE, { status: 500, times: 1 });
  await saveScheduledMessage(app);
  expect([typed(), planner().error !== ""]).toEqual(["Планёрка", true]);

  const presses = [saveScheduledMessage(app), saveScheduledMessage(app)];
  type("Уже другое");
  await Promise.all(presses);
  expect([typed(), planner().queue?.map(({ body }) => body)]).toEqual(["Уже другое", ["Планёрка"]]);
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

test("a cancelled text returns to an empty field; beside one that is in use it goes only after a question", async () => {
  const { app, type, planner, typed } = await withPlanner();
  const cancel = () => cancelScheduledMessage(app, planner().queue?.[0]?.id ?? "");
  await saveScheduledMessage(app);
  await cancel();
  expect([typed(), planner().queue]).toEqual(["Планёрка", []]);

  await saveScheduledMessage(app);
  type("Уже другое");
  vi.mocked(askToConfirm).mockResolvedValueOnce(false).mockResolvedValueOnce(true);
  await cancel();
  expect(planner().queue).toMatchObject([{ body: "Планёрка" }]);
  await cancel();
  expect([typed(), planner().queue]).toEqual(["Уже другое", []]);
});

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
    const { saveScheduleEdit } = createSchedulingHandlers(app);
    const change = () => app.do.drafts.setComposerText("Новая планёрка, @Марина", [{ ...mention, start: 16, end: 23 }]);
    return { ...all, scheduled, change, saveScheduleEdit };
  }

  test("is saved at its time with its mentions by Enter, and the former draft comes back", async () => {
    const { visit, planner, typed, scheduled, change, saveScheduleEdit } = await withEdit();
    change();
    // Neither another chat nor a new planner costs it.
    await visit(CHATS.duty.id);
    await visit(CHATS.launch.id);
    expect(typed()).toBe("Новая планёрка, @Марина");
    await saveScheduleEdit();
    expect(typed()).toBe("Черновик");
    expect(planner().queue).toEqual([
      { ...scheduled, body: "Новая планёрка, @Марина", mentions: [expect.objectContaining({ start: 16, end: 23 })] },
    ]);
  });

  test("leaves the field to the next words at once, also before its time is known", async () => {
    const { server, type, visit, planner, typed, change, saveScheduleEdit } = await withEdit();
    change();
    await visit(CHATS.duty.id);
    await visit(CHATS.launch.id);
    const queue = server.faults.hold(LIST);
    const saving = saveScheduleEdit();
    type("Дальше");
    queue.remove();
    await saving;
    expect([typed(), planner().queue?.[0]?.body]).toEqual(["Дальше", "Новая планёрка, @Марина"]);
  });

  test.each([
    ["goes out or is cancelled elsewhere", "goes", ""],
    ["is cancelled here", "stays, too", "Черновик\n\nНовая планёрка, @Марина"],
  ])("leaves a text behind when it %s, and an untouched one %s", async (end, _what, left) => {
    const { server, app, planner, typed, scheduled, change, saveScheduleEdit } = await withEdit();
    const path = `DELETE /v1/conversations/${CHATS.launch.id}/scheduled-messages/`;
    const remove = async (id: string) => {
      if (end === "is cancelled here") return cancelScheduledMessage(app, id);
      await server.request(PEOPLE.pavel.id, path + id);
      await saveScheduleEdit();
    };
    change();
    await remove(scheduled.id);
    expect([typed(), planner().queue]).toEqual(["Черновик\n\nНовая планёрка, @Марина", []]);
    expect(composerText(app).mentions).toMatchObject([{ start: 26, end: 33 }]);

    await saveScheduledMessage(app);
    startScheduleEdit(app, planner().queue?.[0] ?? expect.unreachable());
    await remove(planner().queue?.[0]?.id ?? "");
    expect([typed(), planner().queue]).toEqual([left, []]);
  });
});
