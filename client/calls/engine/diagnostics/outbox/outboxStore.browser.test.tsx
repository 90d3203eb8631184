/*
 * Checks in a real browser that two stores over one database merge their writes, and that the
 * leftovers mark follows what remains.
 */
import { expect, test } from "vitest";
import { batchWith } from "../../testing/diagnosticsSamples.ts";
import { hasLeftovers } from "./leftovers.ts";
import type { OutboxEntry } from "./outboxRules.ts";
import { createIndexedDbOutboxStore } from "./outboxStore.ts";

function listOf(...times: number[]): string {
  const entryAt = (at: number) => ({ owner: "anna", at, batch: batchWith(Array(20).fill("reconnected"), at * 20) });
  return JSON.stringify(times.map(entryAt));
}

async function storedTimes(): Promise<number[]> {
  return (JSON.parse(await createIndexedDbOutboxStore().getItem()) as OutboxEntry[]).map(({ at }) => at);
}

test("two windows share the store: neither undoes the other, and together they keep the newest 200 events", async () => {
  const [main, other] = [createIndexedDbOutboxStore(), createIndexedDbOutboxStore()];
  await main.setItem(listOf(1, 2, 3, 4, 5, 6));
  await other.setItem(listOf(7, 8, 9, 10, 11));
  // Eleven entries of 20 events make 220, so the oldest entry goes, although the other window
  // wrote it.
  expect(await storedTimes()).toEqual([2, 3, 4, 5, 6, 7, 8, 9, 10, 11]);

  // An empty list removes only what this window stored before, so entries 7 to 11 stay.
  await main.setItem(listOf());
  expect([await storedTimes(), hasLeftovers()]).toEqual([[7, 8, 9, 10, 11], true]);
  await other.setItem(listOf());
  expect([await storedTimes(), hasLeftovers()]).toEqual([[], false]);
});
