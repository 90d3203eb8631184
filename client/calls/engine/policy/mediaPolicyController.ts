// Grades each direction of the connection by what its sound goes through. Quick to fall, slow to rise.
import type { MediaPolicyMode } from "../diagnostics/diagnosticsPolicy.ts";
import type { MediaStatsSample } from "../diagnostics/statistics/mediaSamples.ts";
import {
  defaultMediaPolicy,
  type MediaLink,
  mediaLinks,
  type MediaPolicyLevel,
  mediaPolicyLevels,
  type MediaPolicyState,
} from "./mediaPolicyRules.ts";

/** Gives the very same state for as long as nothing changes. */
export type MediaPolicyStep = (
  mode: MediaPolicyMode,
  samples: readonly MediaStatsSample[],
  now: number,
) => MediaPolicyState;

type Condition = keyof typeof HOLD_MS;

/** What is remembered of one direction since its level last changed. */
interface Window {
  at: number;
  /** When the unbroken run of each condition that holds began. */
  since: Partial<Record<Condition, number>>;
  probeGraceUntil?: number;
  reportedAudio?: { at: number; samples: MediaStatsSample[] };
}

const HOLD_MS = { probe: 30_000, severe: 4000, bad: 6000, good: 15_000 };
const MAX_GAP_MS = 5000;
const PROBE_GRACE_MS = 15_000;
const LOSS_REPORT_LIFE_MS = 6000;
const LOW_BITRATE = 128_000;
const GOOD_BITRATE = 256_000;

export function createMediaPolicyController(): MediaPolicyStep {
  let state = defaultMediaPolicy;
  let windows: Partial<Record<MediaLink, Window>> = {};

  return (mode, samples, now) => {
    if (mode !== state.mode) {
      windows = {};
      state =
        mode === "off" ? defaultMediaPolicy : { mode, uplink: "reduced", downlink: "reduced", untried: mediaLinks };
    }
    if (mode === "off") return state;

    for (const [link, direction] of [
      ["uplink", "send"],
      ["downlink", "receive"],
    ] as const) {
      const held = windows[link];
      const window = held && now > held.at && now - held.at <= MAX_GAP_MS ? held : { at: now, since: {} };
      window.at = now;
      const own = samples.filter(
        (row) => row.direction === direction && (row.media === "audio" || row.packets_delta > 0),
      );
      const { level, isProbe } = judge(state[link], window, own, direction === "send");
      windows[link] = window;
      if (level === state[link]) continue;
      state = { ...state, [link]: level, untried: state.untried?.filter((other) => other !== link) };
      windows[link] = { at: now, since: {}, probeGraceUntil: isProbe ? now + PROBE_GRACE_MS : undefined };
    }
    return state;
  };
}

function judge(
  level: MediaPolicyLevel,
  window: Window,
  samples: MediaStatsSample[],
  sends: boolean,
): { level: MediaPolicyLevel; isProbe?: true } {
  const measured = samples.filter(({ media }) => media === "audio");
  const audio = sends ? withReportedLoss(measured, window) : measured;
  const suffers = (loss: number, concealment: number) =>
    audio.some(
      ({ loss_percent = 0, concealment_percent = 0 }) => loss_percent >= loss || concealment_percent >= concealment,
    );
  // What could arrive is estimated from what does, so a small picture without a voice would pass for a thin line.
  const hasLessThan = (bitrate: number) =>
    sends && samples.some((row) => (row.available_bitrate_bps ?? Infinity) < bitrate);

  const healthy =
    audio.length > 0 &&
    audio.every(
      ({ packets_delta, loss_percent = Infinity, concealment_percent = Infinity }) =>
        packets_delta > 0 && loss_percent < 2 && (sends || concealment_percent < 1),
    );
  const degraded = suffers(5, 3);
  const starved = hasLessThan(LOW_BITRATE);
  const busy = samples.some((row) => row.cpu_limited);
  const bad = degraded || starved || busy || samples.some((row) => row.bandwidth_limited);
  const severe = suffers(15, 10) || (!healthy && starved && window.at >= (window.probeGraceUntil ?? 0));

  // Nobody has answered yet, or there is no microphone: no sound needs sparing, and none will ever prove the line.
  const soundless = !bad && audio.every(({ packets_delta }) => packets_delta === 0);

  const hasHeld = (condition: Condition, holds: boolean) => {
    const since = holds ? (window.since[condition] ?? window.at) : undefined;
    window.since[condition] = since;
    return since !== undefined && window.at - since >= HOLD_MS[condition];
  };
  const lasts = {
    probe: hasHeld("probe", soundless || (healthy && !degraded && !busy)),
    severe: hasHeld("severe", severe),
    bad: hasHeld("bad", bad),
    good: hasHeld("good", healthy && !bad && !severe && !hasLessThan(GOOD_BITRATE)),
  };

  // The bandwidth estimate grows only with what is sent, so a lowered call must try more to learn that it can.
  if (lasts.probe && level !== "normal") return { level: shifted(level, -1), isProbe: true };
  if (lasts.severe) return { level: "audio_only" };
  if (lasts.bad) return { level: level === "minimal" && !degraded ? level : shifted(level, 1) };
  return { level: lasts.good ? shifted(level, -1) : level };
}

/** The far end reports loss less often than we sample: its last word stands for a while. */
function withReportedLoss(audio: MediaStatsSample[], window: Window): MediaStatsSample[] {
  if (audio.length > 0 && audio.every((row) => row.loss_percent !== undefined && row.packets_delta > 0))
    window.reportedAudio = { at: window.at, samples: audio };
  const { reportedAudio } = window;
  if (!reportedAudio || window.at - reportedAudio.at > LOSS_REPORT_LIFE_MS) return audio;
  return audio.map((row) => {
    if (row.loss_percent !== undefined || row.packets_delta === 0) return row;
    const same = reportedAudio.samples.find(
      (old) => old.transport === row.transport && old.stream_count === row.stream_count,
    );
    return { ...row, loss_percent: same?.loss_percent };
  });
}

function shifted(level: MediaPolicyLevel, steps: 1 | -1): MediaPolicyLevel {
  return mediaPolicyLevels[mediaPolicyLevels.indexOf(level) + steps] ?? level;
}
