// What a start loads, by folder: `node scripts/run.js firstLoad`. With a folder's name it lists that folder's files.
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { buildClient } from "./buildClient.ts";
import { firstLoadBudget } from "./firstLoadBudget.ts";

const scratch = mkdtempSync(join(tmpdir(), "velmo-first-load-"));
try {
  const budget = firstLoadBudget(process.argv[2]);
  await buildClient(scratch, [budget]);
  process.exitCode = budget.isKept() ? 0 : 1;
} finally {
  rmSync(scratch, { recursive: true, force: true });
}
