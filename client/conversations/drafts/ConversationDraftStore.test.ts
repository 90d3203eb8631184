import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { memoryDrafts } from "../testing/memoryDrafts.ts";
import { draftOf } from "./composerDraft.ts";
import { ConversationDraftStore } from "./ConversationDraftStore.ts";

const typed = (body: string) => draftOf({ body, mentions: [] });

/** A device whose pages are opened one after the other. */
function setUp() {
  const disk = memoryDrafts();
  const device = { unreadable: false, failing: false, writes: 0, error: "" };
  const write = async (change: () => Promise<void>) => {
    if (device.failing) throw new Error("Quota exceeded");
    device.writes += 1;
    await change();
  };
  const open = () =>
    new ConversationDraftStore(
      "user",
      {
        async loadUserDrafts(userId) {
          if (device.unreadable) throw new Error("Busy");
          return disk.loadUserDrafts(userId);
        },
        putDraft: (...draft) => write(() => disk.putDraft(...draft)),
        deleteDraft: (...draft) => write(() => disk.deleteDraft(...draft)),
      },
      { onStorageError: (text) => (device.error = text), onStorageWarning: () => {} },
    );
  async function onDisk() {
    const drafts = await disk.loadUserDrafts("user");
    return Object.fromEntries(drafts.map(({ id, draft }) => [id, draft.body]));
  }
  return { open, device, onDisk };
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => vi.useRealTimers());

test("a burst of typing is written and announced once, to its own chat only", async () => {
  const { open, device, onDisk } = setUp();
  const store = open();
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
  const { open, device, onDisk } = setUp();
  const store = open();
  await store.load();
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

test("what is typed while the drafts load joins them; a stopped store ends its writes, and begins none", async () => {
  const { open, onDisk } = setUp();
  const before = open();
  for (const id of ["a", "b"]) before.update(id, typed("stored"));
  await before.flushAll();

  const store = open();
  const loading = store.load();
  store.update("a", typed("typed"));
  await loading;
  expect([store.getConversation("a")?.body, store.getConversation("b")?.body]).toEqual(["stored\n\ntyped", "stored"]);

  const stopped = open();
  const lateLoad = stopped.load();
  stopped.update("b", typed("typed"));
  stopped.stop();
  await lateLoad;
  store.update("b", typed("last"));
  void store.flush("b");
  store.stop();
  await vi.runAllTimersAsync();
  expect(stopped.getConversation("b")).toBeNull();
  expect(await onDisk()).toEqual({ a: "stored", b: "last" });
});

test("nothing is written over drafts that could not be read yet", async () => {
  const { open, device, onDisk } = setUp();
  const before = open();
  before.update("a", typed("stored"));
  await before.flushAll();
  const store = open();
  device.unreadable = true;
  await store.load();
  store.update("a", typed("typed"));
  await store.flushAll();
  expect(await onDisk()).toEqual({ a: "stored" });
  device.unreadable = false;
  await store.flushAll();
  expect(await onDisk()).toEqual({ a: "stored\n\ntyped" });
});

test("what a tab has only read it does not bring back to the device", async () => {
  const { open, onDisk } = setUp();
  const [writing, reading] = [open(), open()];
  writing.update("a", typed("stored"));
  await writing.flushAll();
  await reading.load();
  writing.update("a", null);
  await writing.flushAll();
  reading.writeAgain("a");
  await reading.flushAll();
  expect(await onDisk()).toEqual({});
});

test("after a restart, an edit that was on its way is aside, and the rest of a forward in the field", async () => {
  const { open } = setUp();
  const before = open();
  const [edit, forward] = [typed("Правка"), typed("Посмотри")];
  before.update("a#edit:1", { ...edit, mode: "edit", editingMessageId: "1", place: "sending" });
  before.update("a#forward", { ...forward, mode: "forward", forward: { queue: [] }, place: "sending" });
  await before.flushAll();
  const store = open();
  await store.load();
  expect(store.draftsOf("a").map(({ place }) => place)).toEqual(["aside", undefined]);
  expect(store.shownDraft("a")?.body).toBe("Посмотри");
});
