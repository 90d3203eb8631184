import { afterEach, expect, test, vi } from "vitest";
import { later } from "./later.ts";
import { createAppRuntime, defineResource, type AppRuntime, type Effect } from "./runtime.ts";
import { defineSlice } from "./slice.ts";

const chat = defineSlice("chat", "account", () => ({ open: "" }));
const window = defineSlice("window", "device", () => ({ width: 0 }));

afterEach(() => void vi.useRealTimers());

test("another person finds nothing of the last one; the same person finds everything", () => {
  const cache = defineResource("cache", "account", () => new Set<string>());
  const app = createAppRuntime([]);
  app.beginAccount("anna");
  app.slice(chat).set({ open: "secret" });
  app.slice(window).set({ width: 900 });
  app.resource(cache).add("secret");
  let savedAtTheEnd = "";
  app.account?.signal.addEventListener("abort", () => (savedAtTheEnd = app.slice(chat).get().open));

  app.beginAccount("anna");
  expect(app.slice(chat).get().open).toBe("secret");

  app.beginAccount("boris");
  expect(savedAtTheEnd).toBe("secret");
  expect(app.slice(chat).store.getState().open).toBe("");
  expect(app.resource(cache).size).toBe(0);
  expect(app.slice(window).get().width).toBe(900);
});

test("all due clean-ups run before any effect, a failing effect stops no other, and a restart runs them anew", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const log: string[] = [];
  const following = (id: string): Effect => ({
    id,
    inputs: (app) => [app.slice(chat).get().open],
    run(app) {
      if (id === "broken") throw new Error("broken");
      log.push(`${id}:${app.slice(chat).get().open}`);
      return () => log.push(`/${id}`);
    },
  });
  const app = createAppRuntime([{ effects: ["a", "broken", "b"].map(following) }]);
  const happened = async (expected: string) => {
    await vi.waitFor(() => expect(log.join(" ")).toBe(expected), 10_000);
    log.length = 0;
  };

  app.start();
  await happened("a: b:");
  app.slice(chat).set({ open: "1" });
  app.slice(chat).set({ open: "2" });
  await happened("/a /b a:2 b:2");
  app.stop();
  app.start();
  await happened("/a /b a:2 b:2");
  app.stop();
});

test("a burst of server events reaches views ten times a second, what the user does at once", () => {
  vi.useFakeTimers();
  const app = createAppRuntime([]);
  const told: number[] = [];
  app.slice(window).store.subscribe(({ width }) => told.push(width));

  for (let width = 1; width <= 20; width++) {
    app.quietly(() => app.slice(window).set({ width }));
    expect(app.slice(window).get().width).toBe(width);
    vi.advanceTimersByTime(9);
  }
  expect(told).toEqual([1, 12]);

  app.slice(chat).set({ open: "clicked" });
  expect(told).toEqual([1, 12, 20]);
});

test("handlers whose code failed to load are loaded again by the next call", async () => {
  let online = false;
  const handlers = later(async () => {
    if (!online) throw new Error("offline");
    return () => ({ double: async (value: number) => value * 2 });
  })({} as AppRuntime);
  await expect(handlers.double(1)).rejects.toThrow("Проверьте соединение");
  online = true;
  expect(await handlers.double(2)).toBe(4);
});
