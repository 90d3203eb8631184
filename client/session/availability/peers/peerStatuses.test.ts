/*
 * Runs `PeerWatch` and its store against a pretend server on a fake clock, and checks what is
 * shown and how often the server is asked. `setUp` wires them together and records requests and
 * raised floors; `watchingAnna` goes on until the first request. The tests then change the
 * `server` object, send events to the store or let time pass. The last test leaves the watch out
 * and checks stored floors against stubbed browser globals.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { PeerStatus } from "../../../records/status.ts";
import type { PresenceEvent } from "../statusEvents.ts";
import { PeerWatch } from "./PeerWatch.ts";
import { persistPeerStatusRevisionFloors, readPeerStatusRevisionFloors } from "./revisionFloors.ts";

// Years away from the fake wall clock: only the distance between two server times may count.
const SERVER_START = Date.parse("2031-05-01T09:00:00Z");
const GATHER_MS = 250;

const serverTime = (secondsAhead = 0) => new Date(SERVER_START + performance.now() + secondsAhead * 1000).toISOString();
/**
 * The async form lets promises settle between timers, which the chain from queue to fetch to store
 * needs.
 */
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

beforeEach(() => void vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date", "performance"] }));
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * `fields` is a function because it runs on each request: a `serverTime(20)` inside it then counts
 * from that request, not from the start of the test.
 */
function setUp(fields: () => Partial<PeerStatus> = () => ({}), floors = new Map<string, number>()) {
  const server = { fields, latencyMs: 0, down: false, visible: true };
  const requests: string[][] = [];
  const persisted: [string, number][] = [];
  const watch = new PeerWatch({
    changed() {},
    persistFloors: (raised) => persisted.push(...raised),
    async fetch(userIds) {
      requests.push([...userIds]);
      if (server.down) throw new TypeError("Failed to fetch");
      const statuses = userIds.map((user_id): PeerStatus => ({
        user_id,
        kind: "available",
        status_revision: 2,
        online: true,
        presence_generation: "g",
        presence_revision: 5,
        presence_valid_until: serverTime(60),
        visibility_valid_until: serverTime(60),
        ...server.fields(),
      }));
      // The answer's time is fixed before the latency begins. With `visible` off the list is
      // empty, and the store then hides everyone who was asked for.
      const batch = { server_time: serverTime(), statuses: server.visible ? statuses : [] };
      if (server.latencyMs) await new Promise((resolve) => setTimeout(resolve, server.latencyMs));
      return batch;
    },
  });
  watch.reset(floors);
  watch.setActive(true);
  return { watch, store: watch.store, server, requests, persisted, anna: () => watch.store.statusOf("anna") };
}

/** Ends at the moment at which the first request began. */
async function watchingAnna(...options: Parameters<typeof setUp>) {
  const rig = setUp(...options);
  const unwatch = rig.watch.watch("anna");
  await vi.advanceTimersByTimeAsync(GATHER_MS);
  return { ...rig, unwatch };
}

const onCall = (revision = 1) => ({
  kind: "on_call" as const,
  revision,
  observed_at: serverTime(),
  valid_until: serverTime(20),
});

// The request begins at 0.25 s with deadlines 60 s later, so the refresh falls due 42 to 45 s
// after that start. The check at 45.25 s allows for the latest refresh plus the gathering time.
// The 10 s of latency move nothing: the status is there at 59.95 s and gone at 60.05 s.
test("a status is asked for again at three quarters of its life, which a slow answer does not lengthen", async () => {
  const { watch, server, requests, anna } = setUp();
  server.latencyMs = 10_000;
  watch.watch("anna");
  await pass(0.25);
  // Set after the first fetch has begun, so that answer still arrives and only later requests
  // fail.
  server.down = true;
  await pass(42);
  expect(requests).toHaveLength(1);
  await pass(3.25);
  expect(requests).toHaveLength(2);
  await pass(14.7);
  expect(anna()?.online).toBe(true);
  await pass(0.1);
  expect(anna()).toBeUndefined();
});

// The last two columns are the status expected 19 and 21 seconds after the request began, on
// either side of the 20-second deadlines.
test.each<[string, () => Partial<PeerStatus>, object | undefined, object | undefined]>([
  ["presence", () => ({ presence_valid_until: serverTime(20) }), { online: true }, { online: false }],
  ["presence without a deadline", () => ({ presence_valid_until: undefined }), { online: false }, { online: false }],
  ["a call", () => ({ call_activity: onCall() }), { call_activity: { kind: "on_call" } }, { call_activity: undefined }],
  [
    "being away",
    () => ({ kind: "away", expires_at: serverTime(20), call_activity: onCall() }),
    { kind: "away", online: false, call_activity: undefined },
    undefined,
  ],
  [
    "a vacation",
    () => ({ kind: "vacation", expires_at: serverTime(20) }),
    { kind: "vacation" },
    { kind: "available", online: true },
  ],
  ["an unreadable deadline", () => ({ visibility_valid_until: "soon" }), undefined, undefined],
])("%s ends by itself while the server is silent", async (_, fields, before, after) => {
  const { server, anna } = await watchingAnna(fields);
  server.down = true;
  await pass(19);
  expect({ status: anna() }).toMatchObject({ status: before });
  await pass(2);
  expect({ status: anna() }).toMatchObject({ status: after });
});

test.each<[string, Partial<PresenceEvent>, "taken" | "ignored" | "asked anew"]>([
  ["the next one", {}, "taken"],
  ["one of an older status", { status_revision: 1 }, "ignored"],
  ["one of a newer status", { status_revision: 3 }, "asked anew"],
  ["a repeated revision", { presence_revision: 5 }, "asked anew"],
  ["another generation", { presence_generation: "h" }, "asked anew"],
  ["online without a deadline", { online: true }, "asked anew"],
  ["a replayed one", { replayed: true }, "asked anew"],
])("a presence event: %s", async (_, fields, outcome) => {
  const { store, requests, anna } = await watchingAnna();
  // The held status has status revision 2, generation `g` and presence revision 5, so this event
  // follows directly. The rows after the first each change one field.
  const event = { user_id: "anna", online: false, presence_generation: "g", presence_revision: 6, status_revision: 2 };
  store.applyPeerPresenceEvent({ ...event, ...fields });
  expect(anna()?.online).toBe({ taken: false, ignored: true, "asked anew": undefined }[outcome]);
  await pass(1);
  expect(requests).toHaveLength(outcome === "asked anew" ? 2 : 1);
});

test("a status event shows at once, and nothing older replaces it", async () => {
  const { store, persisted, requests, watch, anna } = await watchingAnna(() => ({ call_activity: onCall() }));
  store.applyPeerStatusEvent({ user_id: "anna", kind: "away", status_revision: 3, away_effective_at: "then" });
  store.applyPeerStatusEvent({ user_id: "anna", kind: "vacation", status_revision: 3 });
  // The call's 20 s of life put the refresh at 14 to 15 s. Its answer still says revision 2 and
  // falls below the floor of 3.
  await pass(30);
  expect(requests.length).toBeGreaterThan(1);
  expect(anna()).toMatchObject({ kind: "away", online: false, call_activity: undefined, last_seen_at: "then" });

  // `persisted` holds anna twice, first with 2 and then with 3, and the later pair wins in the
  // map. The emptied store therefore refuses revision 2 and shows nothing.
  watch.reset(new Map(persisted));
  watch.setActive(true);
  watch.refreshDue();
  await pass(1);
  expect(anna()).toBeUndefined();
});

test("a call event takes the call away until the server has been asked, once for each revision", async () => {
  const { store, server, requests, anna } = await watchingAnna(() => ({ call_activity: onCall() }));
  const event = { user_id: "anna", status_revision: 2, call_activity: onCall(2) };
  server.fields = () => ({ call_activity: onCall(2) });
  store.applyPeerCallActivityEvent(event);
  expect(anna()?.call_activity).toBeUndefined();
  await pass(1);
  store.applyPeerCallActivityEvent(event);
  await pass(1);
  expect([anna()?.call_activity?.revision, requests.length]).toEqual([2, 2]);
});

test("who is no longer visible disappears, and an answer that was on its way does not bring them back", async () => {
  const { store, server, watch, anna } = await watchingAnna();
  server.visible = false;
  // The refresh is sent by 45.25 s at the latest, and its empty answer hides her.
  await pass(46);
  expect(anna()).toBeUndefined();

  Object.assign(server, { visible: true, latencyMs: 5000 });
  watch.refreshDue();
  await pass(2);
  // The request began 0.25 s into these 2 s, so the barrier set now is later than its start, and
  // the answer that takes 5 s is dropped.
  store.revokePeerStatusVisibility("anna");
  await pass(5);
  expect(anna()).toBeUndefined();
});

test("only people on screen are asked for; what happened to the others is caught up when they show", async () => {
  const { watch, store, requests, unwatch } = await watchingAnna();
  unwatch();
  for (let row = 0; row < 500; row++) watch.watch(`flown past ${row}`)();
  store.applyPeerPresenceEvent({ user_id: "stranger", online: true });
  store.applyPeerCallActivityEvent({ user_id: "anna", status_revision: 2, call_activity: onCall() });
  await pass(10);
  expect(requests).toEqual([["anna"]]);

  // After 10 s her status is not due yet; the postponed refresh is what puts her in the queue.
  // Boris is due because nothing is held of him.
  watch.watch("anna");
  watch.watch("boris");
  await pass(1);
  expect(requests).toEqual([["anna"], ["anna", "boris"]]);
});

test("stored floors only rise, stay apart by account, and survive damage", async () => {
  // The stored 7 outlasts the lower 3, the new 4 takes the place of `x`, and the negative floor
  // disappears.
  let stored = JSON.stringify({ me: { anna: 7, boris: "x", vera: -1 }, other: { anna: 1 } });
  vi.stubGlobal("localStorage", { getItem: () => stored, setItem: (_: string, value: string) => (stored = value) });
  vi.stubGlobal("navigator", { locks: { request: async (_: string, write: () => void) => write() } });
  await persistPeerStatusRevisionFloors("me", new Map(Object.entries({ anna: 3, boris: 4 })));
  expect(JSON.parse(stored)).toEqual({ me: { anna: 7, boris: 4 }, other: { anna: 1 } });
  stored = "{";
  expect(readPeerStatusRevisionFloors("me").size).toBe(0);
});
