import { expect, test } from "vitest";
import type { MediaStatsSample } from "../diagnostics/statistics/mediaSamples.ts";
import { createMediaPolicyController } from "./mediaPolicyController.ts";
import { maxCameraSubscriptions, mediaPolicyNotice } from "./mediaPolicyRules.ts";

/** So many seconds of such sound. */
type Spell = [seconds: number, Partial<MediaStatsSample>];

const GOOD = {};
const STARVED = { available_bitrate_bps: 100_000 };
const UNREPORTED = { loss_percent: undefined };

function changes(direction: "send" | "receive", spells: Spell[], tickSeconds = 2): string {
  const step = createMediaPolicyController();
  const link = direction === "send" ? "uplink" : "downlink";
  const log: string[] = [];
  let second = 0;
  let state = step("enforce", [], -1);
  for (const [seconds, fields] of spells) {
    for (const end = second + seconds; second < end; second += tickSeconds) {
      const row = { direction, media: "audio", transport: "udp", stream_count: 1, packets_delta: 100 } as const;
      const next = step("enforce", [{ ...row, loss_percent: 0, concealment_percent: 0, ...fields }], second * 1000);
      if (next[link] !== state[link]) log.push(`${second} ${next[link]}`);
      state = next;
    }
  }
  return log.join(", ");
}

test.each<[string, Spell[], string]>([
  ["a good line", [[60, GOOD]], "16 normal"],
  [
    "heavy loss, then none",
    [
      [6, { loss_percent: 15 }],
      [60, GOOD],
    ],
    "4 audio_only, 22 minimal, 40 reduced, 58 normal",
  ],
  ["lasting loss", [[30, { loss_percent: 5 }]], "6 minimal, 14 audio_only"],
  [
    "loss that comes and goes",
    [
      [6, { loss_percent: 9 }],
      [2, GOOD],
      [6, { loss_percent: 9 }],
    ],
    "",
  ],
  ["little bandwidth, sound intact: probed now and then", [[50, STARVED]], "6 minimal, 38 reduced, 46 minimal"],
  [
    "little bandwidth after a long good time",
    [
      [60, GOOD],
      [8, STARVED],
    ],
    "16 normal, 66 reduced",
  ],
  ["little bandwidth, sound hurt", [[6, { ...STARVED, loss_percent: 3 }]], "4 audio_only"],
  [
    "the same just after a probe",
    [
      [40, STARVED],
      [6, { ...STARVED, loss_percent: 3 }],
    ],
    "6 minimal, 38 reduced",
  ],
  [
    "heavy loss, then no sound at all",
    [
      [6, { loss_percent: 15 }],
      [100, { packets_delta: 0 }],
    ],
    "4 audio_only, 36 minimal, 68 reduced, 100 normal",
  ],
  ["a busy processor: never probed", [[60, { cpu_limited: true }]], "6 minimal"],
  [
    "rare reports of loss",
    [
      [2, GOOD],
      [6, UNREPORTED],
      [2, GOOD],
      [6, UNREPORTED],
      [2, GOOD],
    ],
    "16 normal",
  ],
  [
    "too rare reports",
    [
      [2, GOOD],
      [8, UNREPORTED],
      [10, GOOD],
    ],
    "",
  ],
])("the uplink with %s", (_, spells, expected) => {
  expect(changes("send", spells)).toBe(expected);
});

test("the downlink also goes by concealment but not by the estimated bandwidth, and nothing is concluded across gaps in sampling", () => {
  expect(
    changes("receive", [
      [20, { concealment_percent: 1 }],
      [6, { concealment_percent: 10 }],
    ]),
  ).toBe("24 audio_only");
  expect(changes("receive", [[60, STARVED]])).toBe("16 normal");
  expect(changes("receive", [[60, { loss_percent: 50 }]], 6)).toBe("");
});

test("the cautious start is not announced and hides nobody; a fall is announced until the line is back", () => {
  const step = createMediaPolicyController();
  let at = 0;
  function after(seconds: number, loss_percent: number) {
    const row = { direction: "receive", media: "audio", transport: "udp", stream_count: 1 } as const;
    const samples = [{ ...row, packets_delta: 100, concealment_percent: 0, loss_percent }];
    let state = step("enforce", samples, at);
    for (const end = at + seconds * 1000; at < end;) state = step("enforce", samples, (at += 2000));
    return [state.downlink, maxCameraSubscriptions(state, false), mediaPolicyNotice(state) !== ""];
  }
  expect([after(4, 0), after(8, 9), after(20, 0), after(20, 0)]).toEqual([
    ["reduced", 4, false],
    ["minimal", 1, true],
    ["reduced", 2, true],
    ["normal", 9, false],
  ]);
});
