import { expect, test, vi } from "vitest";
import { PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { startClient, startServer, until } from "../../conversations/testing/runningClient.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { calls } from "./callState.ts";
import { callView, updateCallUiState } from "./callView.ts";
import { DESKTOP_CALL_ACTION_EVENT } from "./desktopCallActions.ts";
import { callsFeature, liveCallsFeature } from "./feature.ts";
import { callAudioPlayer } from "./ringing.ts";

const { pavel, marina } = PEOPLE;
const ANSWER = "POST /v1/calls/:id/answer";

async function ringingDesktop(isPackaged: boolean) {
  const { server } = await startServer();
  const { id } = await server.calls.start(marina.id, pavel.id, "video");
  const { app } = await startClient(server);
  vi.spyOn(app.resource(callAudioPlayer), "unlock").mockResolvedValue();
  app.add(callsFeature);
  app.add(liveCallsFeature);
  const setScreenSource = vi.fn(async () => ({ ok: true }));
  vi.stubGlobal("velmoDesktop", { getState: async () => ({ isPackaged }), setScreenSource });
  const toPanel = vi.fn();
  window.addEventListener(DESKTOP_CALL_ACTION_EVENT, (event) => toPanel((event as CustomEvent).detail.action));
  const link = `velmo://call/${id}?desktopAction=start-screen-share&screenSource=screen:1`;
  return { server, app, id, toPanel, setScreenSource, openLink: () => app.do.outsideCalls.openCallLink(id, link) };
}

test("in the installed application a link shows its call, and neither answers it nor shares the screen", async () => {
  const { server, app, id, toPanel, setScreenSource, openLink } = await ringingDesktop(true);
  await openLink();
  expect(app.slice(calls).get()).toMatchObject({ activeCallId: id, callMinimized: false });
  expect(app.slice(navigation).get().sidebarFilter).toBe("calls");
  expect([server.requests(ANSWER), toPanel.mock.calls, setScreenSource.mock.calls]).toEqual([[], [], []]);
});

test("in a developer's build it answers, and asks the panel once", { timeout: 20_000 }, async () => {
  const { server, app, id, toPanel, setScreenSource, openLink } = await ringingDesktop(false);
  const opening = openLink();
  await until(() => app.slice(calls).get().activeCallId);
  updateCallUiState(app, id, { ...callView.initial().callControls, joined: true });
  await opening;
  expect(server.requests(ANSWER)).toHaveLength(1);
  expect(setScreenSource.mock.calls).toEqual([["screen:1"]]);
  expect(toPanel.mock.calls).toEqual([["start-screen-share"]]);
});

test("the compact window gets its key to the room, though the first request for it is lost", async () => {
  const { server, app, id } = await ringingDesktop(true);
  await until(() => app.slice(calls).get().callsById[id]);
  server.faults.drop("POST /v1/calls/:id/mini-subscription", { times: 1 });
  await app.do.calls.answerCall(id, false);
  updateCallUiState(app, id, { ...callView.initial().callControls, joined: true });
  await until(() => app.slice(callView).get().miniWindowJoinToken?.joinToken);
});
