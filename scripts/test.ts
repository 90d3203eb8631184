// npm test                the checks of `npm run check`, the size of a start, and all tests: about 20 minutes
// npm test -- WORD …      only the tests with such a word in their path: calls, client/thread/menu
//
// Vitest's options go here, too: `--project rules` takes no browser, `-t TEXT` chooses tests by name.
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, relative } from "node:path";
import { buildClient, ROOT } from "./buildClient.ts";
import { report, runChecks, runTool } from "./checks.ts";
import { firstLoadBudget } from "./firstLoadBudget.ts";
import { obtainTestPrograms, requireChromium } from "./requireChromium.ts";

interface VitestReport {
  numPassedTests: number;
  testResults: { name: string; status: string }[];
}

requireChromium();
obtainTestPrograms();
const chosen = process.argv.slice(2);
const scratch = mkdtempSync(join(tmpdir(), "velmo-test-"));
const failed: string[] = [];
let passedTests = 0;
try {
  if (chosen.length === 0) await checkAndBuild();
  await runTests();
} catch (error) {
  console.error(error);
  failed.push("the run itself");
} finally {
  rmSync(scratch, { recursive: true, force: true });
}
report(passedTests, failed);

async function checkAndBuild(): Promise<void> {
  const budget = firstLoadBudget();
  const [clientDir, failedChecks] = await Promise.all([buildClient(join(scratch, "client"), [budget]), runChecks()]);
  // For the flows.
  process.env.VELMO_CLIENT_DIR = clientDir;
  failed.push(...failedChecks, ...(budget.isKept() ? [] : ["size of a start"]));
}

async function runTests(): Promise<void> {
  const file = join(scratch, "report.json");
  const reporters = ["--reporter=default", "--reporter=json", `--outputFile.json=${file}`];
  const passed = await runTool("vitest", "vitest", "run", ...reporters, ...chosen);
  const { numPassedTests, testResults } = JSON.parse(readFileSync(file, "utf8")) as VitestReport;
  passedTests = numPassedTests;
  const files = testResults.filter(({ status }) => status === "failed").map(({ name }) => relative(ROOT, name));
  // A run can fail without a failed test: an unhandled error.
  failed.push(...(files.length > 0 || passed ? files : ["the test run"]));
}
