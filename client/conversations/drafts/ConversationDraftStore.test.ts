import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type ComposerDraft, draftOf } from "./composerDraft.ts";
import { ConversationDraftStore } from "./ConversationDraftStore.ts";

const typed = (body: string) => draftOf({ body, mentions: [] });

function setUp(bodies: Record<string, string> = {}) {
  const disk = new Map(Object.entries(bodies));
  const device = { failing: false, writes: 0, error: "" };
  const write = async (change: () => unknown) => {
    if (device.failing) throw new Error("Quota exceeded");
    device.writes += 1;
    change();
  };
  const stored = (body: string) => ({ ...typed(body), revision: 1, updatedAt: "" }) as ComposerDraft;
  const store = new ConversationDraftStore(
    "user",
    {
      loadUserDrafts: async () => new Map([...disk].map(([id, body]) => [id, stored(body)])),
      putDraft: (_, id, draft) => write(() => disk.set(id, draft.body)),
      deleteDraft: (_, id) => write(() => disk.delete(id)),
    },
    { onStorageError: (text) => (device.error = text), onStorageWarning: () => {} },
  );
  return { store, device, onDisk: () => Object.fromEntries(disk) };
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => vi.useRealTimers());

test("a burst of typing is written and announced once, to its own chat only", async () => {
  const { store, device, onDisk } = setUp();
  const [own, other] = [vi.fn(), vi.fn()];
  store.subscribeConversation("a", own);
  store.subscribeConversation("b", other);
  for (const body of ["1", "12", "123", "123"]) {
    store.update("a", typed(body));
    await vi.advanceTimersByTimeAsync(100);
  }
  expect(device.writes).toBe(0);
  await vi.advanceTimersByTimeAsync(50);
  expect(onDisk()).toEqual({ a: "123" });
  expect([device.writes, own.mock.calls.length, other.mock.calls.length]).toEqual([1, 1, 0]);
});

test("after a storage failure a retry writes everything, and a sent text does not come back", async () => {
  const { store, device, onDisk } = setUp({ sent: "old", kept: "old" });
  await store.load();
  device.failing = true;
  store.update("sent", null);
  store.update("kept", typed("new"));
  await store.flushAll();
  expect(device.error).toBe("Не удалось сохранить черновик на устройстве");

  device.failing = false;
  await store.retry();
  expect(store.getConversation("sent")).toBeNull();
  expect(onDisk()).toEqual({ kept: "new" });
  expect(device.error).toBe("");
});

test("what is typed while the drafts load wins; a stopped store neither loads nor writes", async () => {
  const { store, onDisk } = setUp({ a: "stored", b: "stored" });
  const loading = store.load();
  store.update("a", typed("typed"));
  await loading;
  expect([store.getConversation("a")?.body, store.getConversation("b")?.body]).toEqual(["typed", "stored"]);

  const lateLoad = store.load();
  store.stop();
  await lateLoad;
  await vi.runAllTimersAsync();
  expect(store.getConversation("b")).toBeNull();
  expect(onDisk()).toEqual({ a: "stored", b: "stored" });
});
