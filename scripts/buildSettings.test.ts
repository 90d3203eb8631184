import { globSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";

const ROOT = join(import.meta.dirname, "..");

function namesIn(files: string[], pattern: RegExp): Set<string | undefined> {
  const text = files.map((file) => readFileSync(join(ROOT, file), "utf8")).join("\n");
  return new Set(Array.from(text.matchAll(pattern), ([, ...names]) => names.find(Boolean)));
}

test("the file of build settings describes every one that the client reads, and no other", () => {
  const sources = globSync("client/**/*.{ts,tsx}", { cwd: ROOT }).filter((file) => !file.includes(".test."));
  const read = namesIn(sources, /buildSetting\(\s*"(\w+)"|import\.meta\.env\?\.VITE_(\w+)/g);
  expect(namesIn(["build-settings.env"], /^#?VITE_(\w+)=/gm)).toEqual(read);
});
