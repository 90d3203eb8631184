/*
 * Pins down what a fresher copy may change in the held session, what the fingerprint covers and
 * how a device id is made without `randomUUID`. The session cases share one held record, with the
 * status "away" at revision 5, and work on copies of it.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { AuthSession } from "../../records/session.ts";
import { ANNA, BORIS, createScriptedServer } from "../testing/scriptedServer.ts";
import { getDeviceId } from "./deviceId.ts";
import { mergeSessionRecord, sessionFingerprint, setThreadListPreference, withSettings } from "./sessionRecordRules.ts";

const server = createScriptedServer();
const held = server.session(ANNA, {
  availabilityStatus: { kind: "away", revision: 5 },
  availabilityServerTime: "then",
});

test("a copy of another login, even of the same user, is never merged in", () => {
  // `toBe` demands the held object itself, not an equal copy.
  for (const user of [ANNA, BORIS]) expect(mergeSessionRecord(held, server.session(user))).toBe(held);
});

// Each row has the fresh status, then the expected kind and time. Revision 4 is below the held 5,
// the next status belongs to another user and `undefined` brings none, so these keep "away". An
// equal revision, or none given, is accepted.
test.each<[AuthSession["availabilityStatus"], string, string]>([
  [{ kind: "vacation", revision: 4 }, "away", "then"],
  [{ kind: "vacation", revision: 9, user_id: BORIS.id }, "away", "then"],
  [undefined, "away", "then"],
  [{ kind: "vacation", revision: 5 }, "vacation", "now"],
  [{ kind: "vacation" }, "vacation", "now"],
])("a fresher copy with the status %j", (availabilityStatus, kind, time) => {
  const merged = mergeSessionRecord(held, { ...held, availabilityStatus, availabilityServerTime: "now" });
  expect([merged.availabilityStatus?.kind, merged.availabilityServerTime]).toEqual([kind, time]);
});

test("a list preference outlives the profile load that was under way, but not a later one", () => {
  const chosen = setThreadListPreference(held, true);
  const loaded = (from: AuthSession) => withSettings(from, { hideThreadsFromChatLists: false });
  // `chosen` is one revision ahead of `held`. A load that started from `held` carries the older
  // number and loses; one that started from `chosen` carries the same number, so its false is
  // taken.
  expect(mergeSessionRecord(chosen, loaded(held)).hideThreadsFromChatLists).toBe(true);
  expect(mergeSessionRecord(chosen, loaded(chosen)).hideThreadsFromChatLists).toBe(false);
});

test("the fingerprint ignores the status and the order of keys, and nothing else", () => {
  const { id, ...rest } = ANNA;
  const key = sessionFingerprint(held);
  // Taking `id` out and putting it back last gives the same user with another order of keys.
  expect(sessionFingerprint({ ...held, user: { ...rest, id }, availabilityStatus: undefined })).toBe(key);
  expect(sessionFingerprint({ ...held, user: { ...ANNA, first_name: "Аня" } })).not.toBe(key);
});

test("over plain HTTP the device id is made from random bytes, and never from less", () => {
  onTestFinished(() => void vi.unstubAllGlobals());
  vi.stubGlobal("crypto", { getRandomValues: (bytes: Uint8Array) => bytes.fill(0xff) });
  // All bytes are 0xff, yet the version digit must be 4, and the variant bits turn the first digit
  // of the fourth group from f into b.
  expect(getDeviceId()).toBe("ffffffff-ffff-4fff-bfff-ffffffffffff");
  vi.stubGlobal("crypto", undefined);
  // Holds only while the id made above was not stored: a stored one is returned before the
  // generator is asked.
  expect(getDeviceId).toThrow("Недоступен безопасный генератор");
});
