import { describe, expect, test } from "vitest";
import { ActiveSpeakerPlacement, type PlacementRequest } from "./ActiveSpeakerPlacement.ts";
import { computeGalleryGrid } from "./galleryGridRules.ts";
import { VideoSubscriptionRetention } from "./VideoSubscriptionRetention.ts";

test.for([
  { stage: [1000, 600], wanted: 9, grid: [9, 3, 3, 191] },
  { stage: [300, 200], wanted: 20, grid: [2, 2, 1, 143] },
  { stage: [0, 0], wanted: 20, grid: [1, 1, 1, 0] },
  { stage: [600, 600], wanted: 2, grid: [2, 1, 2, 293] },
  { stage: [3000, 2000], wanted: 0, grid: [1, 1, 1, 560] },
  { stage: [3000, 2000], wanted: 49, grid: [20, 5, 4, 490] },
])("a stage of $stage holds $grid of $wanted tiles", ({ stage: [width = 0, height = 0], wanted, grid }) => {
  const { capacity, columns, rows, tileSize } = computeGalleryGrid(width, height, wanted, 20);
  expect([capacity, columns, rows, Math.round(tileSize)]).toEqual(grid);
});

test("a camera is kept for two seconds after its tile has gone, but not after its owner has", () => {
  const retention = new VideoSubscriptionRetention();
  retention.update(["c", "b", "a"], 0);
  expect(retention.nextReleaseDelay(0)).toBe(Infinity);
  expect(retention.update([], 100, new Set(["a", "b"]))).toEqual(["a", "b"]);
  expect(retention.nextReleaseDelay(600)).toBe(1500);
  expect(retention.update([], 2099)).toEqual(["a", "b"]);
  expect(retention.update(["b"], 2100)).toEqual(["b"]);
});

describe("speakers out of sight", () => {
  /** Five people, of whom the first two are on screen. */
  function room() {
    const placement = new ActiveSpeakerPlacement();
    let now = 0;
    return (speaking: string, ms: number, request: Partial<PlacementRequest> = {}) => {
      for (const end = now + ms; now < end; now += 100) {
        const visible = new Set(placement.order.slice(0, 2));
        const view = { visible, firstRow: 2, enabled: true, protected: new Set<string>() };
        placement.place({ now, identities: [..."abcde"], speaking: [...speaking], ...view, ...request });
      }
      return placement.order.join("");
    };
  }

  test("take the place of whoever has been silent longest, once they have spoken long enough", () => {
    const speak = room();
    speak("a", 300);
    expect(speak("d", 800)).toBe("abcde");
    expect(speak("d", 100)).toBe("adcbe");
  });

  test("wait a second after a swap, and spare whoever was just brought forward", () => {
    const speak = room();
    speak("c", 400);
    expect(speak("cd", 500)).toBe("cbade");
    expect(speak("bd", 900)).toBe("cbade");
    expect(speak("d", 100)).toBe("cdabe");
  });

  test.for<[string, string, Partial<PlacementRequest>]>([
    ["protected or speaking", "be", { protected: new Set("a") }],
    ["being browsed", "e", { enabled: false }],
  ])("move nobody who is %s", ([, speaking, request]) => {
    expect(room()(speaking, 3000, request)).toBe("abcde");
  });
});
