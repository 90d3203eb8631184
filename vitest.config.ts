import { availableParallelism } from "node:os";
import react from "@vitejs/plugin-react";
import { playwright } from "@vitest/browser-playwright";
import { defineConfig } from "vitest/config";
import { chromiumLaunchOptions, FAKE_DEVICES } from "./scripts/chromium.ts";
import { emojiTable } from "./scripts/emojiTable.ts";
import { segmenterFiles } from "./scripts/segmenterFiles.ts";
import { withoutEditorExtensions } from "./scripts/withoutEditorExtensions.ts";

// Each of these workers drives a browser of several processes. The three kinds of test take turns, since together
// they starve one another into time-outs.
const BROWSER_WORKERS = Math.ceil(availableParallelism() / 2);

const chromium = chromiumLaunchOptions();

export default defineConfig({
  test: {
    silent: "passed-only",
    projects: [
      {
        plugins: [emojiTable()],
        // Importing the real package in plain Node would start a download.
        resolve: { alias: { electron: `${import.meta.dirname}/host/testing/fakeShell.ts` } },
        test: {
          name: "rules",
          sequence: { groupOrder: 1 },
          include: ["{client,host,shared,platform,scripts}/**/*.test.ts"],
          exclude: ["**/*.browser.test.ts"],
          testTimeout: 20_000,
          expect: { poll: { timeout: 10_000 } },
        },
      },
      {
        plugins: [react(), emojiTable(), segmenterFiles(), withoutEditorExtensions()],
        publicDir: "resources/public",
        cacheDir: process.env.VELMO_CACHE_DIR,
        // Without the entries Vite finds a dependency late and reloads the page in the middle of a test.
        optimizeDeps: { entries: ["client/index.html", "client/**/*.browser.test.{ts,tsx}"] },
        test: {
          name: "components",
          sequence: { groupOrder: 2 },
          maxWorkers: BROWSER_WORKERS,
          include: ["client/**/*.browser.test.{ts,tsx}"],
          testTimeout: 60_000,
          expect: { poll: { timeout: 10_000 } },
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            viewport: { width: 1280, height: 800 },
            provider: playwright({
              launchOptions: { ...chromium, args: [...chromium.args, ...FAKE_DEVICES] },
              contextOptions: { locale: "ru-RU" },
            }),
            instances: [{ browser: "chromium" }],
          },
        },
      },
      {
        test: {
          name: "flows",
          sequence: { groupOrder: 3 },
          maxWorkers: BROWSER_WORKERS,
          include: ["e2e/**/*.e2e.ts"],
          globalSetup: "e2e/harness/sharedBuild.ts",
          testTimeout: 90_000,
          hookTimeout: 60_000,
          expect: { poll: { timeout: 15_000 } },
        },
      },
    ],
  },
});
