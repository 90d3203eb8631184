import { expect, test } from "vitest";
import { CHATS } from "../../../platform/messenger/sample/facts.ts";
import { composerContent } from "../../conversations/drafts/composerState.ts";
import { startClient, startServer } from "../../conversations/testing/runningClient.ts";
import {
  cancelScheduledMessage,
  openSchedulePlanner,
  saveScheduledMessage,
  schedulePlanner,
  startScheduleEdit,
} from "./schedulePlanner.ts";

const CREATE = "POST /v1/conversations/:id/scheduled-messages";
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

test("an edit ends with its cancelled message and with the visit to its chat", async () => {
  const { app, visit, planner } = await withPlanner();
  await saveScheduledMessage(app);
  const [scheduled] = planner().queue ?? [];
  if (!scheduled) return expect.unreachable();
  startScheduleEdit(app, scheduled);
  await visit(CHATS.duty.id);
  expect(planner().editingId).toBe("");

  await visit(CHATS.launch.id);
  startScheduleEdit(app, scheduled);
  await cancelScheduledMessage(app, scheduled.id);
  expect(planner()).toMatchObject({ editingId: "", queue: [] });
});
