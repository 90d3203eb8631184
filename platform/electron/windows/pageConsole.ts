/*
 * Turns three kinds of DevTools event into one line shape for a single report callback: console
 * calls, uncaught exceptions and log entries. Exceptions and policy violations are also recorded
 * as uncaught, and log entries of other kinds are dropped.
 */
import { isPolicyViolation } from "../../../scripts/chromium.ts";
import type { DevTools } from "../chromium/devTools.ts";
import { recordUncaught } from "../desktop/records.ts";
import { toHostUrl } from "../network/addresses.ts";

interface ConsoleLine {
  level: string;
  message: string;
  lineNumber: number;
  sourceId: string;
}

const LEVELS: Record<string, string> = { debug: "debug", warning: "warning", error: "error", assert: "error" };

export function followConsole(page: DevTools, report: (line: ConsoleLine) => void): void {
  page.on("Runtime.consoleAPICalled", ({ type, args, stackTrace }) => {
    // An object comes with a description and no plain value, a string with its value alone, so the
    // description is tried first.
    const message = args.map(({ value, description }) => description ?? String(value)).join(" ");
    report({ level: LEVELS[type] ?? "info", message, ...placeOf(stackTrace?.callFrames[0]) });
  });
  page.on("Runtime.exceptionThrown", ({ exceptionDetails: details }) => {
    const message = `${details.text} ${details.exception?.description ?? ""}`;
    recordUncaught(message);
    report({ level: "error", message, ...placeOf(details) });
  });
  page.on("Log.entryAdded", ({ entry }) => {
    if (!isPolicyViolation(entry.text)) return;
    recordUncaught(entry.text);
    report({ level: "error", message: entry.text, ...placeOf(entry) });
  });
}

function placeOf({ url = "", lineNumber = 0 }: { url?: string; lineNumber?: number } = {}) {
  return { sourceId: toHostUrl(url), lineNumber: lineNumber + 1 };
}
