// Types, lint, format and size, then all tests on one shared build. Arguments go to Vitest: `npm test -- client/thread`.
import { spawn } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { buildClient, ROOT } from "./buildClient.ts";
import { firstLoadBudget } from "./firstLoadBudget.ts";
import { obtainTestPrograms, requireChromium } from "./requireChromium.ts";

interface VitestReport {
  numPassedTests: number;
  numFailedTests: number;
}

requireChromium();
obtainTestPrograms();
const scratch = mkdtempSync(join(tmpdir(), "velmo-test-"));
const reportFile = join(scratch, "report.json");
try {
  const budget = firstLoadBudget();
  const [clientDir, ...checks] = await Promise.all([
    buildClient(join(scratch, "client"), [budget]),
    runTool("typescript", "tsc", []),
    runTool("oxlint", "oxlint", ["--deny-warnings"]),
    runTool("oxfmt", "oxfmt", ["--check"]),
    // Files, exports and packages that nothing uses. An operation that waits for its caller is marked @public.
    runTool("knip", "knip", ["--no-progress"]),
  ]);
  const testsPassed = await runTool(
    "vitest",
    "vitest",
    ["run", "--reporter=default", "--reporter=json", `--outputFile.json=${reportFile}`, ...process.argv.slice(2)],
    { VELMO_CLIENT_DIR: clientDir },
  );
  const report = JSON.parse(readFileSync(reportFile, "utf8")) as VitestReport;
  // A run can fail without a failed test: a file that does not load, an unhandled error.
  const failedTests = Math.max(report.numFailedTests, testsPassed ? 0 : 1);
  const failed = failedTests + [...checks, budget.isKept()].filter((passed) => !passed).length;
  console.log(`${report.numPassedTests} passed, ${failed} failed`);
  process.exitCode = failed === 0 ? 0 : 1;
} catch (error) {
  console.error(error);
  console.log("0 passed, 1 failed");
  process.exitCode = 1;
} finally {
  rmSync(scratch, { recursive: true, force: true });
}

function runTool(packageName: string, tool: string, toolArguments: string[], env = {}): Promise<boolean> {
  const folder = join(ROOT, "node_modules", packageName);
  const { bin } = JSON.parse(readFileSync(join(folder, "package.json"), "utf8")) as { bin: Record<string, string> };
  const child = spawn(process.execPath, [join(folder, bin[tool] ?? tool), ...toolArguments], {
    cwd: ROOT,
    stdio: "inherit",
    // Without a locale Chromium does not find files with Russian names.
    env: { LANG: "C.UTF-8", ...process.env, ...env },
  });
  return new Promise((resolve) =>
    child.on("close", (code) => {
      if (code !== 0) console.error(`${tool} failed`);
      resolve(code === 0);
    }),
  );
}
