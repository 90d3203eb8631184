/*
 * Exercises the recorder, the outbox and the sender with fake timers, so that minutes of retrying
 * pass at once. The recorder and outbox tests share one small world, an in-memory store and a send
 * function that read a mutable state object at each call. A test sets a failure there, queues
 * events, lets time pass, lifts the failure and then checks what was sent and what is still
 * stored. The last test puts the real sender before a stubbed server instead.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { ApiRequestError } from "../../../../core/requests/ApiRequestError.ts";
import { configureAuthRuntime } from "../../../../core/requests/authRuntime.ts";
import { stubServer } from "../../../../core/testing/stubServer.ts";
import { batchWith, FULL_POLICY, HEADER } from "../../testing/diagnosticsSamples.ts";
import type { DiagnosticsBatch } from "../diagnosticsRecords.ts";
import { createDiagnosticsOutbox } from "./diagnosticsOutbox.ts";
import { createDiagnosticsRecorder } from "./diagnosticsRecorder.ts";
import { sendCallDiagnostics } from "./sendCallDiagnostics.ts";

/**
 * Advances the fake clock and lets promises settle between timers. With no argument it only lets
 * work that is already due finish.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Nothing is copied out of the state at the start, so a change to it halfway through a test
 * affects stores and senders made earlier.
 */
function world() {
  const state = { owner: "anna", stored: "", isStoreBroken: false, failure: undefined as Error | undefined };
  const sent: DiagnosticsBatch[] = [];
  async function send(batch: object) {
    if (state.failure) throw state.failure;
    sent.push(batch as DiagnosticsBatch);
  }
  const store = {
    getItem: async () => state.stored,
    async setItem(text: string) {
      if (state.isStoreBroken) throw new Error("diagnostic_store_blocked");
      state.stored = text;
    },
  };
  // Each call makes a new outbox over the same store, which is how a test plays a restart of the
  // page.
  const start = () =>
    createDiagnosticsOutbox(store, async () => {
      // The owner is fixed when the binding is made, while `current` compares it with the state of
      // the moment. Changing `state.owner` therefore makes an existing binding out of date.
      const { owner } = state;
      return {
        owner,
        current: async () => state.owner === owner,
        capabilities: async () => ({ ...FULL_POLICY }),
        send,
      };
    });
  const sequences = () => sent.flatMap(({ events }) => events.map(({ sequence }) => sequence));
  return { state, sent, send, start, sequences };
}

describe("the recorder", () => {
  test("gives up samples before milestones when it cannot send, and tries on after its end", async () => {
    const { state, sent, send, sequences } = world();
    const recorder = createDiagnosticsRecorder(HEADER, send, () => FULL_POLICY);
    state.failure = new Error("offline");
    recorder.event({ event_type: "attempt_started" });
    recorder.event({ event_type: "media_sample" });
    for (let count = 0; count < 99; count++) recorder.event({ event_type: "reconnected" });
    recorder.event({ event_type: "media_sample" });
    recorder.finish("client_leave");
    recorder.event({ event_type: "reconnected" });
    await pass(1000);
    state.failure = undefined;
    await pass(6000);
    // The first two events hold 1 and 2, the 99 reconnections 3 to 101, and the end 102. The early
    // sample and then the oldest milestone gave way, and the late sample took no number.
    expect(sequences()).toEqual(Array.from({ length: 100 }, (_, index) => index + 3));
    expect(sent.map(({ events }) => events.length)).toEqual([20, 20, 20, 20, 20]);
    expect(sent.at(-1)?.events.at(-1)?.event_type).toBe("ended");
  });

  test("lets go of what is two minutes old, or not wanted", async () => {
    const { state, sent, send } = world();
    // Without a policy the recorder speaks version 1, which has no `policy_changed`. So the second
    // event is unwanted, while the first is lost to its age.
    const recorder = createDiagnosticsRecorder(HEADER, send, () => undefined);
    state.failure = new Error("offline");
    recorder.event({ event_type: "attempt_started" });
    await pass(120_000);
    state.failure = undefined;
    recorder.event({ event_type: "policy_changed" });
    await pass(6000);
    // A timer count of 0 shows that the recorder has also stopped trying, not merely that nothing
    // has arrived.
    expect([sent, vi.getTimerCount()]).toEqual([[], 0]);
  });
});

describe("the outbox", () => {
  test.each([
    [400, 0],
    [403, 0],
    [401, 1],
    [425, 1],
    [429, 1],
    [503, 1],
  ])("after a %i, %i batch is sent again", async (status, again) => {
    const { state, sent, start } = world();
    state.failure = new ApiRequestError(status, "refused", "");
    await start().enqueue(batchWith(["ended"]), "anna");
    await pass();
    state.failure = undefined;
    await pass(30_000);
    // The store ends empty in every case: a refused batch is dropped, and one that is sent again
    // leaves after it succeeds.
    expect([sent.length, state.stored]).toEqual([again, "[]"]);
  });

  test("holds an event once and 200 in all, and sends ten batches at a time", async () => {
    const { state, start, sequences } = world();
    const outbox = start();
    state.failure = new Error("offline");
    await outbox.enqueue(batchWith(Array(5).fill("reconnected")), "anna");
    await outbox.enqueue(batchWith(["media_sample", "reconnected"], 6), "anna");
    // Eleven batches of 18 bring events 8 to 205, each queued twice to show that a repeat adds
    // nothing.
    for (let first = 8; first < 200; first += 18)
      for (const _ of ["once", "again"]) await outbox.enqueue(batchWith(Array(18).fill("reconnected"), first), "anna");
    await pass();
    state.failure = undefined;
    await pass(30_000);
    // The first round sends ten entries: the one left with only event 7, and nine of 18 events,
    // 163 in all.
    expect(sequences()).toHaveLength(1 + 9 * 18);
    await pass(30_000);
    // With 205 events there are 5 too many. Dropping sample 6 leaves 204, so the whole oldest
    // entry, events 1 to 5, goes too and 199 remain.
    expect(sequences()).toEqual(Array.from({ length: 199 }, (_, index) => index + 7));
  });

  test.each([
    ["the same account", "anna", 0, [true]],
    ["another account", "boris", 0, []],
    ["a day later", "anna", 86_400_000, []],
    ["a clock set back", "anna", -1000, []],
  ])("after a restart with %s", async (_, owner, laterMs, replays) => {
    const { state, sent, start } = world();
    state.failure = new Error("offline");
    await start().enqueue(batchWith(["ended"]), "anna");
    await pass();
    // Exactly a day is already too old, since an entry must be younger than that. A clock set back
    // puts the entry in the future, which also drops it.
    vi.setSystemTime(Date.now() + laterMs);
    Object.assign(state, { owner, failure: undefined });
    await start().flush();
    expect([sent.map(({ replayed }) => replayed), state.stored]).toEqual([replays, "[]"]);
  });

  test("takes nothing for another account, and clears even what it has yet to load", async () => {
    const { state, start } = world();
    state.failure = new Error("offline");
    await start().enqueue(batchWith(["ended"]), "boris");
    expect(state.stored).toBe("");
    await start().enqueue(batchWith(["ended"]), "anna");
    await pass();
    const restarted = start();
    // The restarted outbox has not been asked for anything yet, so clearing must reach entries
    // that it has not read.
    await restarted.clear();
    await restarted.flush();
    expect(state.stored).toBe("[]");
  });

  test("without storage, sends at once and leaves trying again to the caller", async () => {
    const { state, start, sequences } = world();
    const outbox = start();
    // Reading fails because the text is no JSON, and writing fails because the store throws.
    Object.assign(state, { stored: "{", isStoreBroken: true, failure: new Error("offline") });
    await expect(outbox.enqueue(batchWith(["ended"]), "anna")).rejects.toThrow("offline");
    state.failure = undefined;
    await outbox.enqueue(batchWith(["ended"]), "anna");
    await outbox.flush();
    // The failed batch was not held: only the caller's second attempt arrives, and the flush adds
    // nothing.
    expect(sequences()).toEqual([1]);
  });
});

test("a sender renews no token, and is silent once its account has gone", async () => {
  const server = stubServer();
  let identity = "anna:laptop";
  const refreshAccessToken = vi.fn();
  configureAuthRuntime({ getAccessToken: () => identity, getAccountIdentity: () => identity, refreshAccessToken });
  // Both senders capture the account here, so they must be made before the identity changes below.
  const [direct, durable] = [sendCallDiagnostics({ durable: false }), sendCallDiagnostics({ durable: true })];
  const outcomes = Promise.allSettled([direct({}), durable({})]);
  for (const request of server.requests) request.answer({}, { status: 401 });
  // The same 401 ends quietly for the direct sender, but is thrown for the durable one, whose
  // caller has to keep the batch.
  expect((await outcomes).map(({ status }) => status)).toEqual(["fulfilled", "rejected"]);
  identity = "boris:laptop";
  await durable({});
  expect([server.requests.length, refreshAccessToken.mock.calls]).toEqual([2, []]);
});
