/*
 * Checks on a faked clock that empty packets do not keep a layer chosen, for a viewer without
 * wishes, who would otherwise get the top one.
 */
import { VideoLayer } from "@livekit/protocol";
import { expect, onTestFinished, test, vi } from "vitest";
import type { Member } from "./Member.ts";
import { type Outlet, Track } from "./Track.ts";

test("a viewer gets a layer that flows, not a larger one on which a busy page sends only padding", () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const owner = { send: () => {} } as unknown as Member;
  const track = new Track(owner, "vp8", { layers: [180, 360].map((height) => new VideoLayer({ height })) });
  const viewer: Outlet = { write: () => {} };
  track.outlets.set(owner, viewer);
  function receive(layer: number, bytes: number) {
    track.write(layer, { sequence: 0, time: 0, endsFrame: true, payload: Buffer.alloc(bytes) });
    track.chooseLayers();
    return viewer.wanted;
  }

  receive(0, 9);
  expect(receive(1, 9)).toBe(1);
  // Longer than the 1500 ms after which a layer counts as silent, so both need a new packet with
  // content. Only layer 0 gets one.
  vi.advanceTimersByTime(2000);
  receive(1, 0);
  expect(receive(0, 9)).toBe(0);
});
