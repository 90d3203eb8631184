/*
 * Plays both the page and the desktop host to check which of them runs a processor's frame
 * callbacks. Page frames wait in a map until the test runs them, and ticks come through the
 * captured listener.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { DesktopEvent } from "../../../../shared/desktop/bridge.ts";
import { keepRenderingWhileHidden } from "./hiddenFrames.ts";

test("the host's ticks drive a processor's frames, each once, and nobody else's", async () => {
  const pageFrames = new Map<number, FrameRequestCallback>();
  let handles = 0;
  let hear: ((event: DesktopEvent) => void) | undefined;
  // A map's set returns the map, which is truthy, so the expression yields the handle.
  vi.stubGlobal("requestAnimationFrame", (run: FrameRequestCallback) => pageFrames.set(++handles, run) && handles);
  vi.stubGlobal("cancelAnimationFrame", (handle: number) => pageFrames.delete(handle));
  vi.stubGlobal("velmoDesktop", { subscribe: (listener: typeof hear) => (hear = listener) });
  vi.stubGlobal("reportError", vi.fn<(error: unknown) => void>());
  onTestFinished(() => void vi.unstubAllGlobals());
  const tick = (timestamp: number) => hear?.({ channel: "call-frame-tick", payload: { timestamp } } as DesktopEvent);

  const rendered: number[] = [];
  let next = 0;
  function loop(timestamp: number) {
    rendered.push(timestamp);
    next = requestAnimationFrame(loop);
  }
  const processor = { init: async (_: object) => {}, startRenderLoop: () => requestAnimationFrame(loop) };
  keepRenderingWhileHidden(processor);
  const element = document.createElement("video");
  await processor.init({ element });
  // This callback throws, to show that the error is reported and the render loop goes on.
  element.requestVideoFrameCallback((_, { presentationTime }) => {
    throw new Error(`Failed at ${presentationTime}`);
  });
  processor.startRenderLoop();
  // Requested outside the render loop, so ticks must leave it to the page.
  requestAnimationFrame(() => rendered.push(-1));

  tick(1);
  tick(2);
  expect(rendered).toEqual([1, 2]);
  expect(vi.mocked(reportError).mock.calls).toEqual([[new Error("Failed at 1")]]);
  // Copied first, because the loop requests a new frame while it runs and the live map would never
  // end.
  for (const run of Array.from(pageFrames.values())) run(3);
  tick(4);
  cancelAnimationFrame(next);
  tick(5);
  expect(rendered).toEqual([1, 2, -1, 3, 4]);
});
