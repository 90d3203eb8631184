// Measures the production build in Chromium, each figure beside its floor: `npm run bench -- [names] [--json FILE]`.
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { parseArgs } from "node:util";
import { launchBrowser } from "../e2e/harness/browser.ts";
import { measureArrival } from "./bench/arrival.ts";
import { measureBridge } from "./bench/bridge.ts";
import { measureCallJoin } from "./bench/callJoin.ts";
import { measureCallLoad } from "./bench/callLoad.ts";
import { measureDay } from "./bench/day.ts";
import { measureDrawing } from "./bench/drawing.ts";
import { measureEmoji } from "./bench/emoji.ts";
import { measureEvent } from "./bench/event.ts";
import { measureFirstLoad } from "./bench/firstLoad.ts";
import { measureLongPaste } from "./bench/longPaste.ts";
import type { Figure, Stage } from "./bench/measurement.ts";
import { measureMembers } from "./bench/members.ts";
import { measureMediaShift } from "./bench/mediaShift.ts";
import { measureOpenChat } from "./bench/openChat.ts";
import { measureOpenChatQuiet } from "./bench/openChatQuiet.ts";
import { measureOpenMediaChat } from "./bench/openMediaChat.ts";
import { measureRecap } from "./bench/recap.ts";
import { measureRemoteInput } from "./bench/remoteInput.ts";
import { measureSearch } from "./bench/search.ts";
import { measureServiceEvent } from "./bench/serviceEvent.ts";
import { measureSharedMedia } from "./bench/sharedMedia.ts";
import { measureSpacePage } from "./bench/spacePage.ts";
import { measureSpeakerChange } from "./bench/speakerChange.ts";
import { measureStall } from "./bench/stall.ts";
import { measureStart } from "./bench/start.ts";
import { measureTextBesideFiles } from "./bench/textBesideFiles.ts";
import { measureTyping } from "./bench/typing.ts";
import { measureTypingGrowth } from "./bench/typingGrowth.ts";
import { measureTypingInCall } from "./bench/typingInCall.ts";
import { measureWorkbook } from "./bench/workbook.ts";
import { buildClient } from "./buildClient.ts";
import { obtainTestPrograms, requireChromium } from "./requireChromium.ts";

/**
 * How one measurement is made and judged. Value and floor share the unit, and lower is better: a
 * goal of 1 allows no more than the floor itself, 1.1 a tenth more.
 */
interface Benchmark {
  unit: string;
  /** The highest ratio of value to floor that is good enough. */
  goal: number;
  /**
   * Gets the browser and the build that all measurements of a run share. A rejection means that
   * there is no figure, not that the goal was missed.
   */
  measure(stage: Stage): Promise<Figure>;
}

/**
 * The keys are the names that the command line accepts. Measurements run in the order of this
 * table, whatever order the names are given in.
 */
const BENCHMARKS: Record<string, Benchmark> = {
  typing: { unit: "ms", goal: 2, measure: measureTyping },
  typingGrowth: { unit: "ms", goal: 1.2, measure: measureTypingGrowth },
  longPaste: { unit: "ms", goal: 2, measure: measureLongPaste },
  event: { unit: "ms", goal: 1.1, measure: measureEvent },
  eventFolders: { unit: "ms", goal: 1.1, measure: (stage) => measureEvent(stage, 20) },
  serviceEvent: { unit: "ms", goal: 2, measure: measureServiceEvent },
  search: { unit: "ms", goal: 1.5, measure: measureSearch },
  arrival: { unit: "ms", goal: 1.2, measure: measureArrival },
  stall: { unit: "ms", goal: 1, measure: measureStall },
  openChat: { unit: "ms", goal: 1.5, measure: measureOpenChat },
  openChatQuiet: { unit: "ms", goal: 2.5, measure: measureOpenChatQuiet },
  members: { unit: "ms", goal: 2, measure: measureMembers },
  spacePage: { unit: "ms", goal: 1.5, measure: measureSpacePage },
  sharedMedia: { unit: "ms", goal: 1.3, measure: measureSharedMedia },
  openMediaChat: { unit: "ms", goal: 2, measure: measureOpenMediaChat },
  mediaShift: { unit: "px", goal: 1, measure: measureMediaShift },
  recap: { unit: "ms", goal: 1.3, measure: measureRecap },
  emoji: { unit: "ms", goal: 1.3, measure: measureEmoji },
  workbook: { unit: "ms", goal: 1.2, measure: measureWorkbook },
  callJoin: { unit: "ms", goal: 1.3, measure: measureCallJoin },
  callLoad: { unit: "ms", goal: 1.5, measure: measureCallLoad },
  speakerChange: { unit: "ms", goal: 1.3, measure: measureSpeakerChange },
  typingInCall: { unit: "ms", goal: 1.5, measure: measureTypingInCall },
  drawing: { unit: "ms", goal: 1.3, measure: measureDrawing },
  remoteInput: { unit: "ms", goal: 2, measure: measureRemoteInput },
  textBesideFiles: { unit: "ms", goal: 1.5, measure: measureTextBesideFiles },
  start: { unit: "ms", goal: 1.5, measure: measureStart },
  day: { unit: "", goal: 1.2, measure: measureDay },
  firstLoad: { unit: "kB", goal: 1, measure: measureFirstLoad },
  bridge: { unit: "ms", goal: 1.3, measure: (stage) => bridgeFigure(stage, "bridge") },
  bridgeDownload: { unit: "ms", goal: 1.1, measure: (stage) => bridgeFigure(stage, "bridgeDownload") },
  bridgeMemory: { unit: "MB", goal: 1.1, measure: (stage) => bridgeFigure(stage, "bridgeMemory") },
};

/**
 * Holds the promise rather than its result, so the three bridge entries share one run. A failed
 * run is kept too, and each further bridge figure then fails with the same error.
 */
let bridgeFigures: Promise<Record<string, Figure>> | undefined;

/**
 * An unknown option throws here, before anything is built.
 */
const { values: options, positionals: names } = parseArgs({
  options: { json: { type: "string" } },
  allowPositionals: true,
});
// Checked before the costly build. Object.hasOwn keeps inherited names such as `toString` from
// passing as measurements, and an empty list passes and stands for all of them.
if (!names.every((name) => Object.hasOwn(BENCHMARKS, name))) {
  console.error(`The measurements are: ${Object.keys(BENCHMARKS).join(", ")}`);
  process.exit(1);
}

// Both calls come before the scratch folder exists, so if one of them ends the command, no folder
// is left behind.
requireChromium();
obtainTestPrograms();
/**
 * The name gets a random ending, so two runs at the same time do not share a build.
 */
const scratch = mkdtempSync(join(tmpdir(), "velmo-bench-"));
try {
  const figures = await measureAll(await buildClient(scratch));
  // npm runs every script in the project's root; a relative path means the folder that the command was given in.
  const file = options.json && resolve(process.env.INIT_CWD ?? "", options.json);
  // Written after the last measurement; one that failed is simply absent from the file.
  if (file) writeFileSync(file, `${JSON.stringify(figures, null, 2)}\n`);
} finally {
  // Also reached when the build or the browser fails to start.
  rmSync(scratch, { recursive: true, force: true });
}

/** A missed goal is a finding and shows in the table; only a measurement that could not be made fails the command. */
async function measureAll(clientDir: string) {
  // The browser is closed when this function ends, also by an error, and so before the caller
  // deletes the folder it was served from.
  await using browser = await launchBrowser("full");
  const figures: Record<string, { value: number; floor: number; ratio: number }> = {};
  printRow("", ["value", "floor", "ratio", "goal", ""]);
  for (const [name, { unit, goal, measure }] of Object.entries(BENCHMARKS)) {
    if (names.length > 0 && !names.includes(name)) continue;
    // Each measurement has its own try, so that a failure costs one row and the rest still run.
    try {
      const { value, floor, note } = await measure({ browser, clientDir });
      // A value of 30 over a floor of 20 gives 1.5, which meets the goal of `search` (1.5) but
      // misses that of `arrival` (1.2).
      const ratio = value / floor;
      figures[name] = { value: rounded(value), floor: rounded(floor), ratio: rounded(ratio) };
      // Two decimals below 100 and none from there on: 12.5 shows as `12.50 ms`, 340.2 as `340
      // ms`.
      const amounts = [value, floor].map((amount) => `${amount.toFixed(amount < 100 ? 2 : 0)} ${unit}`);
      // The verdict uses the unrounded ratio, so 1.504 prints as 1.50 beside a goal of 1.50 and is
      // still a miss.
      printRow(name, [...amounts, ratio.toFixed(2), goal.toFixed(2), ratio <= goal ? "met" : "MISSED"], note);
    } catch (error) {
      console.error(`${name} could not be measured`, error);
      // Setting the code instead of exiting lets the remaining measurements run, the JSON be
      // written and the scratch folder be removed.
      process.exitCode = 1;
    }
  }
  return figures;
}

/** One run of the host gives all the figures of the bridge. */
async function bridgeFigure({ clientDir }: Stage, name: string): Promise<Figure> {
  // The first call starts the run and later ones wait for the same promise. `name` must match a
  // key of its result.
  const figure = (await (bridgeFigures ??= measureBridge(clientDir)))[name];
  if (!figure) throw new Error(`The bridge gave no figure named ${name}`);
  return figure;
}

function printRow(name: string, cells: string[], note = ""): void {
  // For value, floor, ratio, goal and verdict. Padding never cuts, so a longer cell pushes the
  // rest of its row to the right. The longest name, `textBesideFiles`, fills its 15 places exactly
  // and is set apart only by the padding of the next cell.
  const widths = [11, 11, 7, 6, 8];
  const columns = cells.map((cell, index) => cell.padStart(widths[index] ?? 0));
  console.log(`${name.padEnd(15)}${columns.join("")}  ${note}`.trimEnd());
}

function rounded(amount: number): number {
  // Turned back into a number, so the JSON holds 1.235 for 1.23456 and not a text.
  return Number(amount.toFixed(3));
}
