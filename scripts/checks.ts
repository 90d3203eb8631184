import { spawn } from "node:child_process";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { ROOT } from "./buildClient.ts";

export const CHECKS: [name: string, packageName: string, tool: string, ...toolArguments: string[]][] = [
  ["types", "typescript", "tsc"],
  ["lint", "oxlint", "oxlint", "--deny-warnings"],
  ["format (npm run format)", "oxfmt", "oxfmt", "--check"],
  // Files, exports and packages that nothing uses. An operation that waits for its caller is marked @public.
  ["unused code", "knip", "knip", "--no-progress"],
];

/** The names of those that have failed. */
export async function runChecks(): Promise<string[]> {
  const outcomes = CHECKS.map(async ([name, ...tool]) => ((await runTool(...tool)) ? [] : [name]));
  return (await Promise.all(outcomes)).flat();
}

/** The last line, and the command's outcome. */
export function report(passed: number, failed: readonly string[]): void {
  console.log(`${passed} passed, ${failed.length} failed${failed.length > 0 ? `: ${failed.join(", ")}` : ""}`);
  process.exitCode = failed.length === 0 ? 0 : 1;
}

export function runTool(packageName: string, tool: string, ...toolArguments: string[]): Promise<boolean> {
  const folder = join(ROOT, "node_modules", packageName);
  const { bin } = JSON.parse(readFileSync(join(folder, "package.json"), "utf8")) as { bin: Record<string, string> };
  const child = spawn(process.execPath, [join(folder, bin[tool] ?? tool), ...toolArguments], {
    cwd: ROOT,
    stdio: "inherit",
    // Without a locale Chromium does not find files with Russian names.
    env: { LANG: "C.UTF-8", ...process.env },
  });
  return new Promise((resolve) => child.on("close", (code) => resolve(code === 0)));
}
