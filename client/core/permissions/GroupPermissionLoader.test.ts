/*
 * Exercises the loader on fake timers that start at 0, so each recorded read carries the exact
 * millisecond at which it began. Both roads are stubs that note the read, take 100 ms, and then
 * throw the next queued failure or answer. The tests check which reads were made and which callers
 * got details, covering the queue, sharing, pauses after failures and a change of rights.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { SpaceGroupEntry } from "../../records/space.ts";
import { ApiRequestError } from "../requests/ApiRequestError.ts";
import { abortableDelay } from "../scheduling/abortableDelay.ts";
import { GroupPermissionLoader, type GroupTarget } from "./GroupPermissionLoader.ts";

beforeEach(() => void vi.useFakeTimers({ now: 0 }));
afterEach(() => vi.useRealTimers());

/**
 * Failures are used up one per read, whichever road makes it, and later reads succeed. The scope
 * must be set here because a loader with an empty scope answers nothing.
 */
function loading(...failures: ApiRequestError[]) {
  const reads: string[] = [];
  const road = (name: string) => async (target: GroupTarget) => {
    reads.push(`${name} ${target.conversationId}@${Date.now()}`);
    await abortableDelay(100);
    if (failures.length > 0) throw failures.shift();
    return { member_count: 1 } as SpaceGroupEntry;
  };
  const loader = new GroupPermissionLoader({ manager: road("manager"), member: road("member") });
  loader.configure("rights");
  const load = (conversationId: string, fields?: Partial<GroupTarget>) =>
    loader.load({ spaceId: "s", conversationId, role: "admin", joined: true, ...fields });
  return { loader, load, reads };
}

test("groups load one at a time, shared, by the road that the role allows", async () => {
  const { load, reads } = loading();
  const answers = Promise.all([
    load("a"),
    load("a"),
    load("b", { role: "member" }),
    load("c", { role: "member", joined: false }),
  ]);
  // The second "a" joins the first load, "b" waits for the 100 ms that "a" takes, and "c" gets
  // nothing without a read because its user has not joined.
  await vi.runAllTimersAsync();
  expect((await answers).map(Boolean)).toEqual([true, true, true, false]);
  expect(reads).toEqual(["manager a@0", "member b@100"]);
});

test.each([
  [404, ["manager a@0", "manager a@80000"]],
  [500, ["manager a@0", "manager a@40000", "manager a@60000", "manager a@80000"]],
])("after a %i the group is not asked for in vain", async (status, expected) => {
  // The failure arrives at 100 ms. A 500 blocks the group until 30,100, so the call at 20,000 is
  // refused and the one at 40,000 reads. A 404 blocks it until the new rights at 80,000. Successes
  // are not kept, hence the further reads at 60,000 and 80,000.
  const { loader, load, reads } = loading(new ApiRequestError(status, "", ""));
  for (const rights of ["rights", "rights", "rights", "rights", "new rights"]) {
    loader.configure(rights);
    void load("a");
    await vi.advanceTimersByTimeAsync(20_000);
  }
  expect(reads).toEqual(expected);
});

test("a rate limit holds the whole road, also under new rights, which void the loads under way", async () => {
  // The 429 arrives at 100 ms and closes the road until 5,100. "b" is still waiting when the new
  // rights abort it at 1,000, and "c" waits out the same pause.
  const { loader, load, reads } = loading(new ApiRequestError(429, "", "", { retryAfterSeconds: 5 }));
  const voided = [load("a"), load("b")];
  await vi.advanceTimersByTimeAsync(1000);
  loader.configure("new rights");
  const answers = Promise.all([...voided, load("c")]);
  await vi.runAllTimersAsync();
  expect((await answers).map(Boolean)).toEqual([false, false, true]);
  expect(reads).toEqual(["manager a@0", "manager c@5100"]);
});
