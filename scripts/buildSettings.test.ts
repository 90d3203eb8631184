import { globSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { resolveConfig } from "vite";
import { expect, onTestFinished, test, vi } from "vitest";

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

test("a switch that is on by default goes off for whatever is not true, and stays when it has no value", async () => {
  onTestFinished(() => void vi.unstubAllEnvs());
  vi.stubEnv("VITE_ENABLE_CHANNELS", "0");
  vi.stubEnv("VITE_MEDIA_COMPOSER_ENABLED", "FALSE");
  vi.stubEnv("VITE_ENABLE_SPACE_FOLDERS_TAB", "True");
  vi.stubEnv("VITE_INVITE_ONLY_SIGNUP_ENABLED", "");
  const { env } = await resolveConfig({ configFile: join(ROOT, "vite.config.ts") }, "build");
  expect(env).toMatchObject({
    VITE_ENABLE_CHANNELS: "false",
    VITE_MEDIA_COMPOSER_ENABLED: "false",
    VITE_ENABLE_SPACE_FOLDERS_TAB: "true",
    VITE_INVITE_ONLY_SIGNUP_ENABLED: "",
  });
});
