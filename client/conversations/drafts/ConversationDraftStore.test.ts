import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { memoryDrafts } from "../testing/memoryDrafts.ts";
import { draftOf } from "./composerDraft.ts";
import { ConversationDraftStore } from "./ConversationDraftStore.ts";

const typed = (body: string) => draftOf({ body, mentions: [] });

/** A device whose tabs are opened one after the other. */
function setUp() {
  const disk = memoryDrafts();
  const device = { failing: false, writes: 0, error: "", files: Promise.resolve() };
  const write = async (change: () => Promise<void>) => {
    if (device.failing) throw new Error("Quota exceeded");
    device.writes += 1;
    await change();
  };
  const openTab = () =>
    new ConversationDraftStore(
      "user",
      {
        async loadUserDrafts(userId) {
          const drafts = await disk.loadUserDrafts(userId);
          await device.files;
          return drafts;
        },
        putDraft: (...draft) => write(() => disk.putDraft(...draft)),
        deleteDraft: (...draft) => write(() => disk.deleteDraft(...draft)),
      },
      { onStorageError: (text) => (device.error = text), onStorageWarning: () => {} },
    );
  async function onDisk() {
    const tab = openTab();
    await tab.load();
    return Object.fromEntries(["a", "b"].map((id) => [id, tab.getConversation(id)?.body]));
  }
  async function leave(tab: ConversationDraftStore) {
    tab.writeAgain("a");
    await tab.flushAll();
  }
  return { openTab, device, onDisk, leave };
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => vi.useRealTimers());

test("a burst of typing is written and announced once, to its own chat only", async () => {
  const { openTab, device, onDisk } = setUp();
  const store = openTab();
  const [own, other] = [vi.fn(), vi.fn()];
  store.subscribeConversation("a", own);
  store.subscribeConversation("b", other);
  for (const body of ["1", "12", "123", "123"]) {
    store.update("a", typed(body));
    await vi.advanceTimersByTimeAsync(100);
  }
  expect(device.writes).toBe(0);
  await vi.advanceTimersByTimeAsync(50);
  expect(await onDisk()).toEqual({ a: "123" });
  expect([device.writes, own.mock.calls.length, other.mock.calls.length]).toEqual([1, 1, 0]);
});

test("after a storage failure a retry writes everything, and a sent text does not come back", async () => {
  const { openTab, device, onDisk } = setUp();
  const store = openTab();
  for (const id of ["a", "b"]) store.update(id, typed("old"));
  await store.flushAll();
  device.failing = true;
  store.update("a", null);
  store.update("b", typed("new"));
  await store.flushAll();
  expect(device.error).toBe("Не удалось сохранить черновик на устройстве");

  device.failing = false;
  await store.retry();
  expect(store.getConversation("a")).toBeNull();
  expect(await onDisk()).toEqual({ b: "new" });
  expect(device.error).toBe("");
});

test("what is typed while the drafts load joins them; a stopped store neither loads nor writes", async () => {
  const { openTab, onDisk } = setUp();
  const before = openTab();
  for (const id of ["a", "b"]) before.update(id, typed("stored"));
  await before.flushAll();
  vi.advanceTimersByTime(1);

  const store = openTab();
  const loading = store.load();
  store.update("a", typed("typed"));
  await loading;
  expect([store.getConversation("a")?.body, store.getConversation("b")?.body]).toEqual(["stored\n\ntyped", "stored"]);

  const lateLoad = store.load();
  store.stop();
  await lateLoad;
  await vi.runAllTimersAsync();
  expect(store.getConversation("b")).toBeNull();
  expect(await onDisk()).toEqual({ a: "stored", b: "stored" });
});

test("what is sent or rewritten while the device is read anew does not come back", async () => {
  const { openTab, device } = setUp();
  const store = openTab();
  for (const id of ["a", "b"]) store.update(id, typed("old"));
  await store.flushAll();
  const files = Promise.withResolvers<void>();
  device.files = files.promise;
  const loading = store.load();
  store.update("a", null);
  store.update("b", typed("new"));
  await store.flushAll();
  files.resolve();
  await loading;
  expect(["a", "b"].map((id) => store.getConversation(id)?.body)).toEqual([undefined, "new"]);
});

test("a short message in one tab leaves the draft of another alone", async () => {
  const { openTab, onDisk, leave } = setUp();
  const [first, second] = [openTab(), openTab()];
  first.update("a", typed("Длинное письмо"));
  await first.flushAll();
  second.update("a", typed("ок"));
  await second.flushAll();
  second.update("a", null);
  await second.flushAll();
  expect(await onDisk()).toEqual({ a: "Длинное письмо" });

  const third = openTab();
  await third.load();
  third.update("a", null);
  await third.flushAll();
  expect(await onDisk()).toEqual({});
  // It still stands in the field of the first.
  await leave(first);
  expect(await onDisk()).toEqual({ a: "Длинное письмо" });
});

test("two tabs that are left with a text each keep both, and what one has taken over from the other only once", async () => {
  const { openTab, onDisk, leave } = setUp();
  const [first, second] = [openTab(), openTab()];
  first.update("a", typed("Первое"));
  await leave(first);
  vi.advanceTimersByTime(1);
  second.update("a", typed("Второе"));
  await leave(second);
  expect(await onDisk()).toEqual({ a: "Первое\n\nВторое" });

  const third = openTab();
  await third.retry();
  third.update("a", typed("Первое\n\nВторое\n\nТретье"));
  await third.flushAll();
  await leave(first);
  expect(await onDisk()).toEqual({ a: "Первое\n\nВторое\n\nТретье" });
});
