import { spawnSync } from "node:child_process";
import { cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";

const ROOT = join(import.meta.dirname, "../..");

const FILES: [path: string, code: string, complaint?: string][] = [
  ["client/shell/rail.ts", "declare module '../runtime/runtime.ts' { interface Handlers {\n rail: object } }"],
  ["client/shell/downward.ts", "import '../thread/view.ts'; app.do.rail.open();"],
  ["client/thread/imports.ts", "import '../shell/rail.ts';", "thread may not use shell"],
  ["client/thread/loads.ts", "await import('../shell/rail.ts');", "thread may not use shell"],
  ["client/thread/calls.ts", "app.do.rail.open();", "thread may not use shell"],
  ["client/thread/takes.ts", "export const { rail } = app.do;", "thread may not use shell"],
  ["client/content/sideways.ts", "import '../conversations/list.ts';", "content may not use conversations"],
  ["client/frame/place/state.ts", "export const place = defineSlice();"],
  ["client/frame/place/own/page.ts", "import { place } from '../state.ts'; app.slice(place).set({});"],
  [
    "client/shell/writes.ts",
    "import { place } from '../frame/place/state.ts'; app.slice(place).set({});",
    "Only its own",
  ],
  [
    "client/shell/keeps.ts",
    "import { place } from '../frame/place/state.ts'; const held = app.slice(place); export const go = () => held.set({});",
    "Only its own",
  ],
  ["client/shell/reads.ts", "import { place } from '../frame/place/state.ts'; app.slice(place).get();"],
  ["client/attic/lost.ts", "export const lost = 1;", "in no layer"],
  ["client/thread/any/rowRules.ts", "import '../../runtime/slice.ts';", "A rule imports no store"],
  ["host/tray/quits.ts", "host.isQuitting = true;", "One folder writes a field"],
  ["host/startup/quits.ts", "host.isQuitting = true; host.tray = null;", "One folder writes a field"],
];

test("the lint lets a folder use only those below it and write only its own state, and a rule use no store", () => {
  const house = mkdtempSync(join(tmpdir(), "velmo-lint-"));
  onTestFinished(() => rmSync(house, { recursive: true }));
  for (const file of [".oxlintrc.json", "package.json", "scripts/lint/layers.js"]) {
    cpSync(join(ROOT, file), join(house, file));
  }
  for (const [path, code] of FILES) {
    mkdirSync(dirname(join(house, path)), { recursive: true });
    writeFileSync(join(house, path), code);
  }

  const lint = [join(ROOT, "node_modules/oxlint/bin/oxlint"), "--format=json", "client", "host"];
  const { stdout } = spawnSync(process.execPath, lint, { cwd: house, encoding: "utf8" });
  const { diagnostics } = JSON.parse(stdout) as { diagnostics: { filename: string; message: string; help?: string }[] };
  for (const [path, , complaint] of FILES) {
    const said = diagnostics.filter(({ filename }) => filename.replaceAll("\\", "/") === path);
    const expected = complaint ? [expect.stringContaining(complaint)] : [];
    expect(
      said.map(({ message, help }) => `${message} ${help}`),
      path,
    ).toEqual(expected);
  }
});
