import { expect, test, vi } from "vitest";
import { createAppRuntime, type Feature } from "../runtime/runtime.ts";
import { onDemand } from "./onDemand.ts";

test("events wait for the code, come once and in order, and never reach the next person", async () => {
  const heard: unknown[] = [];
  const code = Promise.withResolvers<Feature>();
  const app = createAppRuntime([onDemand("calls", { wakesOn: ["call"], load: () => code.promise })]);
  const send = (event_id: string) => {
    for (const { events } of app.features) events?.call?.(app, { type: "call", event_id }, {} as never);
  };
  app.start();
  app.beginAccount("anna");
  send("anna's");
  app.beginAccount("pavel");
  send("first");
  send("second");
  code.resolve({
    events: { call: (_app, event) => heard.push(event.event_id) },
    effects: [{ id: "ring", inputs: () => [], run: () => void heard.push("effect") }],
  });
  await expect.poll(() => heard).toContain("effect");
  send("third");
  app.stop();
  expect(heard).toEqual(["effect", "first", "second", "third"]);
});

test("events outlive a failed load, and one whose listener throws does not take the next with it", async () => {
  const heard: unknown[] = [];
  const listener: Feature = {
    events: { call: (_app, { event_id }) => (event_id === "broken" ? expect.fail() : heard.push(event_id)) },
  };
  const load = vi.fn(async () => listener).mockRejectedValueOnce(new Error("offline"));
  const calls = onDemand("calls", { wakesOn: ["call"], load });
  const app = createAppRuntime([calls]);
  for (const event_id of ["broken", "sound"]) calls.events?.call?.(app, { type: "call", event_id }, {} as never);
  expect(await calls.wake(app)).toBe(false);
  await calls.catchUp?.(app, new Set(), new AbortController().signal);
  expect(heard).toEqual(["sound"]);
});
