import { execFileSync } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { describe, expect, onTestFinished, test } from "vitest";
import { RESTART_CODE_VARIABLE } from "../shared/desktop/hostFiles.ts";
import { closedByUser, runOnElectron } from "./desktop.ts";
import { isUsable } from "./electronProgram.ts";

/** A shell script in the place of the real program. */
function program(script: string): string {
  const folder = mkdtempSync(join(tmpdir(), "velmo-program-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  writeFileSync(join(folder, "program"), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  return join(folder, "program");
}

describe.runIf(process.platform === "linux")("with the real program", () => {
  test("one that starts but has no keyring is passed over", async () => {
    expect(await isUsable(program("exit 0"))).toBe(true);
    expect(await isUsable(program(`[ "$1" = --version ]`))).toBe(false);
  });

  test("a restart for another server is not the end", async () => {
    const restartsOnce = program(`echo run >> "$0.log"; [ $(wc -l < "$0.log") = 2 ] || exit $${RESTART_CODE_VARIABLE}`);
    expect(await closedByUser([runOnElectron(restartsOnce, "app", {})])).toBe(true);
    expect(readFileSync(`${restartsOnce}.log`, "utf8")).toBe("run\nrun\n");
  });

  test("windows that fail, as on a dead display, were not closed by the user", async () => {
    for (const failing of [program("exit 1"), program("kill -KILL $$"), "/no/such/program"]) {
      expect(await closedByUser([runOnElectron(failing, "app", {})]), failing).toBe(false);
    }
  });
});

test("a command explains its options", () => {
  const command = [join(import.meta.dirname, "run.js"), "start", "--help"];
  expect(execFileSync(process.execPath, command, { encoding: "utf8" })).toMatch(/--people[^]*--port/);
});
