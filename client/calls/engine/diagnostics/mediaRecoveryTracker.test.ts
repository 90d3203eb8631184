/*
 * Plays short stories of losses and playback looks through a real tracker and compares the results
 * it records. Each look moves the clock on by 2000 ms, while a loss or a return takes no time, so
 * every duration follows from the number of looks.
 */
import { expect, test } from "vitest";
import { createMediaRecoveryTracker } from "./mediaRecoveryTracker.ts";
import type { TrackPlayback } from "./statistics/playbackProbe.ts";

type Moment = TrackPlayback | "lost" | "back";

const GOOD = { id: "voice", decoded: true, bufferMs: 60 };
const SILENT = { id: "voice", decoded: false };
/**
 * With decoded left out the look cannot be judged, which is different from SILENT, where nothing
 * was decoded.
 */
const UNKNOWN = { id: "voice" };
const delayed = (bufferMs: number) => ({ ...GOOD, bufferMs });
const times = (count: number, moment: Moment) => Array<Moment>(count).fill(moment);

// In the second story the loss comes at 2000. The look at 4000 is good, the silence at 6000 resets
// the count, and 8000 and 10,000 make two in a row, hence 8000 ms.
test.each<[string, Moment[], string[]]>([
  ["nothing played before", ["lost", "back", GOOD, GOOD], []],
  ["two good looks in a row", [GOOD, "lost", "lost", "back", GOOD, SILENT, GOOD, GOOD], ["audio recovered 8000"]],
  ["silence to the end", [GOOD, "lost", ...times(60, SILENT)], ["audio timed_out 120000"]],
  ["one look that tells nothing", [GOOD, "lost", UNKNOWN, ...times(59, SILENT)], ["audio inconclusive 120000"]],
  ["another track", [GOOD, "lost", { ...GOOD, id: "new" }], ["audio inconclusive 2000"]],
  ["a second loss", [GOOD, "lost", "back", GOOD, "lost"], ["audio inconclusive 2000", "audio inconclusive 0"]],
  ["a delay before the usual one is known", [GOOD, GOOD, GOOD, delayed(200)], []],
  [
    "a delay that goes away",
    [...times(4, GOOD), delayed(200), delayed(161), delayed(160), delayed(160)],
    ["buffer recovered 6000"],
  ],
])("recovery: %s", (_, moments, results) => {
  const recorded: string[] = [];
  const tracker = createMediaRecoveryTracker((event) =>
    recorded.push(`${event.recovery_kind} ${event.recovery_outcome} ${event.duration_ms}`),
  );
  let now = 0;
  for (const moment of moments) {
    // Two losses with no return between them count as one, as the second story shows.
    if (moment === "lost") tracker.reconnect(now);
    else if (moment === "back") tracker.restored();
    else tracker.observe({ audio: [moment], video: [] }, (now += 2000), true);
  }
  // Closes what is still being watched; this is where the second loss gets its result of 0 ms.
  tracker.finish(now);
  expect(recorded).toEqual(results);
});
