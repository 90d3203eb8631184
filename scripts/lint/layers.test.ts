import { spawnSync } from "node:child_process";
import { cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";

const ROOT = join(import.meta.dirname, "../..");

const FILES: [path: string, code: string, complaint?: string][] = [
  ["shell/rail.ts", "declare module '../runtime/runtime.ts' { interface Handlers {\n rail: object } }"],
  ["shell/downward.ts", "import '../thread/view.ts'; app.do.rail.open();"],
  ["thread/imports.ts", "import '../shell/rail.ts';", "thread may not use shell"],
  ["thread/loads.ts", "await import('../shell/rail.ts');", "thread may not use shell"],
  ["thread/calls.ts", "app.do.rail.open();", "thread may not use shell"],
  ["thread/takes.ts", "export const { rail } = app.do;", "thread may not use shell"],
  ["content/sideways.ts", "import '../conversations/list.ts';", "content may not use conversations"],
  ["attic/lost.ts", "export const lost = 1;", "in no layer"],
  ["thread/any/rowRules.ts", "import '../../runtime/slice.ts';", "A rule imports no store"],
];

test("the lint lets a folder use only those below it, and a rule no store", () => {
  const house = mkdtempSync(join(tmpdir(), "velmo-lint-"));
  onTestFinished(() => rmSync(house, { recursive: true }));
  for (const file of [".oxlintrc.json", "package.json", "scripts/lint/layers.js"]) {
    cpSync(join(ROOT, file), join(house, file));
  }
  for (const [path, code] of FILES) {
    mkdirSync(dirname(join(house, "client", path)), { recursive: true });
    writeFileSync(join(house, "client", path), code);
  }

  const lint = [join(ROOT, "node_modules/oxlint/bin/oxlint"), "--format=json", "client"];
  const { stdout } = spawnSync(process.execPath, lint, { cwd: house, encoding: "utf8" });
  const { diagnostics } = JSON.parse(stdout) as { diagnostics: { filename: string; message: string; help?: string }[] };
  for (const [path, , complaint] of FILES) {
    const said = diagnostics.filter(({ filename }) => filename.replaceAll("\\", "/") === `client/${path}`);
    const expected = complaint ? [expect.stringContaining(complaint)] : [];
    expect(
      said.map(({ message, help }) => `${message} ${help}`),
      path,
    ).toEqual(expected);
  }
});
