import { afterEach, expect, test, vi } from "vitest";
import { buildHistoryWindow } from "./history/historyWindow.ts";
import { readThreadCacheWindows, storeWindow } from "./history/storedWindows.ts";
import { readOfflineCache, writeOfflineCache } from "../core/storage/offlineCache.ts";
import { chat, message } from "./testing/sampleRecords.ts";

const ACCEPTED = { terms_version: "1", terms_accepted: true };

function stubStorage(quota = Infinity) {
  const stored = new Map<string, string>();
  vi.stubGlobal("localStorage", {
    get length() {
      return stored.size;
    },
    key: (index: number) => [...stored.keys()][index] ?? null,
    getItem: (key: string) => stored.get(key) ?? null,
    removeItem: (key: string) => stored.delete(key),
    setItem(key: string, value: string) {
      const size = [...new Map(stored).set(key, value).values()].join("").length;
      if (size > quota) throw new DOMException("Full", "QuotaExceededError");
      stored.set(key, value);
    },
  });
  return stored;
}

function windowOf(conversationId: string, conversation_id = conversationId) {
  const messages = [message(1, { conversation_id, body: "я".repeat(1000) })];
  return buildHistoryWindow({ conversationId, kind: "tail", messages, cursor: null, accessedAt: 0 });
}

afterEach(() => vi.unstubAllGlobals());

test("a full storage keeps the windows used last, and a window with another chat's message is never read", () => {
  stubStorage(3000);
  const windows = [windowOf("a"), windowOf("b"), windowOf("c", "a"), windowOf("d")];
  windows.forEach((window, place) => storeWindow("me", window, ["a", "b", "c"].slice(0, place)));
  expect(readThreadCacheWindows("me").map(({ conversationId }) => conversationId)).toEqual(["d"]);
});

test("opening a chat in which nothing has happened writes nothing", () => {
  stubStorage();
  const writing = vi.spyOn(localStorage, "setItem");
  const noon = Date.UTC(2026, 0, 1, 12);
  for (const accessedAt of [noon, noon + 60_000]) storeWindow("me", { ...windowOf("a"), accessedAt }, []);
  expect(writing).toHaveBeenCalledOnce();
});

test("only the desktop keeps the list, cut to what fits, and the terms only while they are accepted", () => {
  const stored = stubStorage();
  const conversations = Array.from({ length: 1500 }, (_, n) => chat({ id: `c${n}`, title: "я".repeat(1500) }));
  writeOfflineCache("me", { conversations });
  expect(stored.size).toBe(0);

  vi.stubGlobal("velmoDesktop", {});
  writeOfflineCache("me", { policy: ACCEPTED });
  writeOfflineCache("me", { conversations });
  expect([readOfflineCache("me").conversations?.length, readOfflineCache("me").policy]).toEqual([500, ACCEPTED]);

  writeOfflineCache("me", { policy: { ...ACCEPTED, terms_accepted: false } });
  expect([readOfflineCache("me").conversations?.length, readOfflineCache("me").policy]).toEqual([500, undefined]);
});
