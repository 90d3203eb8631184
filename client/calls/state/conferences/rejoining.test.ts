import { expect, onTestFinished, test, vi } from "vitest";
import { CHATS, PEOPLE } from "../../../../platform/messenger/sample/facts.ts";
import { startClient, startServer, storageOver, until } from "../../../conversations/testing/runningClient.ts";
import { apiJoinConference } from "../../../core/endpoints/conferences.ts";
import { navigation } from "../../../frame/navigation/navigationState.ts";
import { statusLine } from "../../../frame/status/statusLine.ts";
import type { Conference } from "../../../records/conference.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { readStoredSession } from "../../../session/record/sessionStore.ts";
import { type CallUiState, callView, closeCallPanel, updateCallUiState } from "../callView.ts";
import { callsFeature, liveCallsFeature } from "../feature.ts";
import { activeConferenceOf, findConference } from "../conferenceState.ts";
import { conferenceView } from "../conferenceView.ts";

const { pavel, marina, denis } = PEOPLE;
const LIST = "GET /v1/conferences";

/** A tab of a browser, in which somebody opens one page after another. */
async function openTab(personId: string) {
  const { server } = await startServer();
  const { mintSession } = server;
  server.mintSession = (userId) => readStoredSession() ?? mintSession(userId);
  const stored = new Map<string, string>();
  vi.stubGlobal("sessionStorage", storageOver(stored));
  const arrival = vi.spyOn(performance, "getEntriesByType");
  onTestFinished(() => arrival.mockRestore());
  let last: AppRuntime | undefined;

  function leavePage() {
    if (last) window.dispatchEvent(new Event("pagehide"));
    last?.stop();
    last = undefined;
  }

  async function load(type: NavigationTimingType) {
    leavePage();
    arrival.mockReturnValue([{ type } as PerformanceNavigationTiming]);
    const client = await startClient(server, { personId });
    last = client.app;
    last.add(callsFeature);
    last.add(liveCallsFeature);
    last.hurryEffects();
    return client;
  }
  return { server, stored, leavePage, load };
}

/** On the first page Pavel is in a meeting, and talks. */
async function talkInTab() {
  const tab = await openTab(pavel.id);
  const { server, stored } = tab;
  const { app, openChat } = await tab.load("navigate");
  await liveCallsFeature.wake(app);
  await openChat(CHATS.launch.id);
  await app.do.conferences.startGroupConferenceCall();
  const { id = "" } = activeConferenceOf(app) ?? {};
  const report = (controls: Partial<CallUiState>) =>
    updateCallUiState(app, id, { ...callView.initial().callControls, joined: true, ...controls });
  report({ microphoneMuted: false });
  app.hurryEffects();

  return {
    ...tab,
    app,
    id,
    report,
    /** The server takes this device to be in the meeting, but the last page has left something else behind. */
    change(fields: (marker: { savedAt: number }) => object) {
      for (const [key, text] of stored) {
        const marker = JSON.parse(text) as { savedAt: number };
        stored.set(key, JSON.stringify({ ...marker, ...fields(marker) }));
      }
    },
    /** The meeting ends, and its people begin the next one, which Pavel has entered in another tab. */
    async beginAnew() {
      await server.request(marina.id, `POST /v1/conferences/${id}/end`);
      await server.request(marina.id, `POST /v1/conversations/${CHATS.launch.id}/conference/start`);
      await apiJoinConference(readStoredSession()?.accessToken ?? "", id);
    },
  };
}

interface Return {
  after: string;
  arrivals?: NavigationTimingType[];
  /** In the same moment as the page goes. */
  before?(tab: Awaited<ReturnType<typeof talkInTab>>): void;
  between?(tab: Awaited<ReturnType<typeof talkInTab>>): unknown;
  he: "is heard again" | "is back, and silent" | "stays out";
}

test.each<Return>([
  { after: "a reload", he: "is heard again" },
  { after: "two reloads in a row", arrivals: ["reload", "reload"], he: "is heard again" },
  {
    after: "a mute and a reload",
    before: ({ report }) => report({ microphoneMuted: true }),
    he: "is back, and silent",
  },
  {
    after: "a reload that takes two minutes",
    between: ({ change }) => change(({ savedAt }) => ({ savedAt: savedAt - 120_000 })),
    he: "is heard again",
  },
  {
    after: "a reload that takes a quarter of an hour",
    between: ({ change }) => change(({ savedAt }) => ({ savedAt: savedAt - 900_000 })),
    he: "stays out",
  },
  {
    after: "a hang-up of which the server has not heard",
    before: ({ app, id }) => closeCallPanel(app, id),
    he: "stays out",
  },
  {
    after: "another tab has taken the meeting over",
    before: ({ report }) => report({ isInOtherTab: true }),
    he: "stays out",
  },
  { after: "a typed address", arrivals: ["navigate"], he: "stays out" },
  { after: "a typed address and a reload", arrivals: ["navigate", "reload"], he: "stays out" },
  {
    after: "a return by the history, or a copy of the tab, and a reload",
    arrivals: ["back_forward", "reload"],
    he: "stays out",
  },
  { after: "a new sign-in", between: ({ change }) => change(() => ({ owner: "another" })), he: "stays out" },
  { after: "a reload during which the meeting began anew", between: ({ beginAnew }) => beginAnew(), he: "stays out" },
])("after $after he $he", async ({ arrivals = ["reload"], before, between, he }) => {
  const tab = await talkInTab();
  before?.(tab);
  for (const type of arrivals.slice(0, -1)) await tab.load(type);
  tab.leavePage();
  await between?.(tab);
  const { app } = await tab.load(arrivals.at(-1) ?? "reload");
  await until(() => findConference(app, tab.id)?.join_token);
  await liveCallsFeature.wake(app);
  app.hurryEffects();
  const isBack = he !== "stays out";
  expect(activeConferenceOf(app)?.id).toBe(isBack ? tab.id : undefined);
  const microphoneMuted = he !== "is heard again";
  expect(app.slice(conferenceView).get().resumeMedia).toEqual(
    isBack ? expect.objectContaining({ microphoneMuted }) : null,
  );
  // Nor does a later reload take him in.
  expect(tab.stored.size).toBe(isBack ? 1 : 0);
});

test("whoever has looked at an empty page for half a minute is not taken in by a late list", async () => {
  const { server, load, id, stored } = await talkInTab();
  const lists = server.faults.hold(LIST);
  const { app } = await load("reload");
  const list = await lists.next();
  const now = performance.now();
  const clock = vi.spyOn(performance, "now").mockReturnValue(now + 30_001);
  onTestFinished(() => clock.mockRestore());
  list.release();
  lists.remove();
  await until(() => findConference(app, id)?.join_token);
  await liveCallsFeature.wake(app);
  app.hurryEffects();
  expect([activeConferenceOf(app), stored.size]).toEqual([undefined, 0]);
});

test("a page that the browser had put aside comes back without its meeting, and says so", async () => {
  const { server, app } = await talkInTab();
  window.dispatchEvent(new Event("pagehide"));
  window.dispatchEvent(Object.assign(new Event("pageshow"), { persisted: true }));
  expect(activeConferenceOf(app)).toBeUndefined();
  expect(app.slice(statusLine).get().notice?.text).toMatch(/^Вы вышли/);
  await until(() => server.requests("POST /v1/conferences/:id/leave").length === 1);
});

test.each([true, false])(
  "a guest's page is there again after a reload, and lets them in only if they had asked: %s",
  async (asks) => {
    const { server, load } = await openTab(denis.id);
    const { id: chatId } = server.createGroup({ title: "Смотр", memberIds: [marina.id, pavel.id] });
    const start = `POST /v1/conversations/${chatId}/conference/start`;
    const { conference } = await server.request<{ conference: Conference }>(marina.id, start);
    const { id, join_link_token } = conference;
    const { app: first } = await load("navigate");
    await first.do.conferences.openConferenceById(id, join_link_token);
    if (asks) await first.do.conferences.joinConference(id);
    await liveCallsFeature.wake(first);

    const { app } = await load("reload");
    await until(() => app.slice(navigation).get().detailsPanel?.type === "conference");
    app.hurryEffects();
    if (asks) await server.request(marina.id, `PUT /v1/conferences/${id}/join-requests/${denis.id}`, { approve: true });
    if (asks) await until(() => activeConferenceOf(app)?.id === id);
    else
      expect([findConference(app, id)?.status, server.requests("POST /v1/conferences/:id/join")]).toEqual([
        "ongoing",
        [],
      ]);
  },
);
