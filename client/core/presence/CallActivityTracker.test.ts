/*
 * Checks until when an "on a call" status is shown, and which replies and change notices count
 * when they arrive out of order. Request starts and `now` are small local readings, while the
 * activity's own times are offsets from a fixed server time.
 */
import { expect, test } from "vitest";
import type { CallActivity } from "../../records/status.ts";
import { CallActivityTracker } from "./CallActivityTracker.ts";

const SERVER_TIME = 1_700_000_000_000;
const serverTime = (seconds: number) => new Date(SERVER_TIME + seconds * 1000).toISOString();

function onCall(revision: number, validFor = 300, observedIn = 0): CallActivity {
  return { kind: "on_call", revision, observed_at: serverTime(observedIn), valid_until: serverTime(validFor) };
}

// The request began at 100. A validity of 300 s is capped at 60 s, giving 60,100, and one of 10 s
// gives 10,100. The others fail: observed after the server's time, no span of validity, or an
// unreadable end.
test.each([
  [onCall(1), 60_100],
  [onCall(1, 10), 10_100],
  [onCall(1, 10, 1), undefined],
  [onCall(1, 0), undefined],
  [{ ...onCall(1), valid_until: "soon" }, undefined],
])("%j is trusted until %s on the local clock", (activity, deadline) => {
  const tracker = new CallActivityTracker();
  tracker.snapshot("anna", activity, 100, SERVER_TIME, 500);
  expect(tracker.deadline("anna")).toBe(deadline);
  // The deadline itself is already too late, as it must lie strictly after `now`.
  expect(tracker.current("anna", deadline ?? 500)).toBeUndefined();
});

test("replies count by when they were asked for, and revisions never go back", () => {
  const tracker = new CallActivityTracker();
  const shownAfter = (revision: number, asked: number) =>
    tracker.snapshot("anna", onCall(revision), asked, SERVER_TIME, 1000)?.revision;

  // Revision 9 was asked for before the reply already applied, and 4 is below the floor of 5. An
  // equal revision passes.
  expect([shownAfter(5, 200), shownAfter(9, 100), shownAfter(4, 300), shownAfter(5, 310)]).toEqual([5, 5, 5, 5]);
  expect([5, -1, 6.5].map((revision) => tracker.invalidate("anna", 400, revision))).toEqual([false, false, false]);
  // Forcing accepts the old revision 3 but leaves the floor at 5. The barrier of 400 also shuts
  // out a request that began exactly then.
  expect(tracker.invalidate("anna", 400, 3, true)).toBe(true);
  expect([shownAfter(9, 400), shownAfter(4, 401), shownAfter(5, 402)]).toEqual([undefined, undefined, 5]);
});
