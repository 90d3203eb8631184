import { expect, onTestFinished, test, vi } from "vitest";
import { PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { callSigns } from "../../calls/state/callState.ts";
import { startClient, startServer } from "../../conversations/testing/runningClient.ts";
import { layout } from "../../frame/layout/layoutState.ts";
import { speak } from "../../look/status/speak.ts";
import type { Call } from "../../records/call.ts";
import type { Conference } from "../../records/conference.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { callAlerts } from "./callAlerts.ts";
import { showSystemNotification } from "./systemNotification.ts";

vi.mock(import("../../look/status/speak.ts"), () => ({ speak: vi.fn() }));
vi.mock(import("./systemNotification.ts"), { spy: true });

const call: Call = {
  id: "call",
  kind: "video",
  status: "ringing",
  created_by: "anna",
  participants: [{ user_id: "anna", display_name: "Анна", state: "joined" }],
};

test.each([
  ["said once while the page is in front", false, true, [["Входящий звонок: Анна · видео"]], 0],
  ["told by a notification alone while it is not", true, true, [], 1],
  ["told by a notification while the page may not ring yet", false, false, [], 1],
])("who calls is %s", (_, isBackground, hasBeenActive, said, shown) => {
  vi.mocked(speak).mockClear();
  vi.mocked(showSystemNotification).mockClear();
  vi.stubGlobal("navigator", { userActivation: { hasBeenActive } });
  onTestFinished(() => void vi.unstubAllGlobals());
  const app = createAppRuntime([{ effects: callAlerts.effects }]);
  app.slice(layout).set({ isBackground });
  app.slice(callSigns).set({ incomingCall: call });
  app.start();
  app.hurryEffects();
  app.slice(callSigns).set({ incomingCall: { ...call } });
  app.hurryEffects();
  expect(vi.mocked(speak).mock.calls).toEqual(said);
  expect(showSystemNotification).toHaveBeenCalledTimes(shown);
  app.stop();
});

test.each([
  ["is told without the time of the next one", undefined, "Встреча отменена"],
  ["is told as such while the server does not answer", 503, "Встреча отменена"],
  ["whose page is closed to the user goes on without them", 404, "Приглашение отозвано"],
])("a cancelled meeting of a series %s", async (_, status, title) => {
  const { server } = await startServer();
  const { app } = await startClient(server);
  const { conferences } = await server.request<{ conferences: Conference[] }>(PEOPLE.pavel.id, "GET /v1/conferences");
  const series = conferences.find(({ planning }) => planning?.next_occurrence);
  if (status) server.faults.refuse("GET /v1/conferences/:id", { status });
  const type = "conference.planned.cancelled";
  const payload = { conference_id: series?.id, title: series?.title, revision: 9 };
  await callAlerts.events?.[type]?.(app, { type, payload }, server.mintSession(PEOPLE.pavel.id));
  expect(showSystemNotification).toHaveBeenLastCalledWith(app, expect.objectContaining({ title, body: series?.title }));
});
