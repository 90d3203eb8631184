import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { RoomControllerTabletApp } from "./RoomControllerTabletApp.tsx";
import "../../look/base.css";

test("a tablet that has slept hears of its room again", async () => {
  localStorage.setItem("velmo.room-controller.v1", "credential");
  onTestFinished(() => {
    localStorage.clear();
    vi.restoreAllMocks();
  });
  let name = "Байкал";
  const streams: (AbortSignal | null | undefined)[] = [];
  vi.spyOn(globalThis, "fetch").mockImplementation(async (address, init) => {
    if (!String(address).endsWith("events")) return Response.json({ confirmed: true });
    streams.push(init?.signal);
    // It tells the room's state, and then nothing more, as a connection that has died.
    const event = new TextEncoder().encode(`data: ${JSON.stringify({ name })}\n\n`);
    return new Response(new ReadableStream({ start: (stream) => stream.enqueue(event) }));
  });
  await render(<RoomControllerTabletApp />);
  await expect.element(page.getByRole("heading", { name })).toBeVisible();
  name = "Онега";
  dispatchEvent(new Event("online"));
  await expect.element(page.getByRole("heading", { name })).toBeVisible();
  expect(streams.map((signal) => signal?.aborted)).toEqual([true, false]);
});
