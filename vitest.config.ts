import { availableParallelism } from "node:os";
import react from "@vitejs/plugin-react";
import { playwright } from "@vitest/browser-playwright";
import { defineConfig } from "vitest/config";
import { chromiumLaunchOptions, FAKE_DEVICES, SHORT_VISITS } from "./scripts/chromium.ts";
import { emojiTable } from "./scripts/emojiTable.ts";
import { segmenterFiles } from "./scripts/segmenterFiles.ts";
import { withoutEditorExtensions } from "./scripts/withoutEditorExtensions.ts";

// Each of these workers drives a browser of several processes. The three kinds of test take turns, since together
// they starve one another into time-outs.
const BROWSER_WORKERS = Math.ceil(availableParallelism() * 0.6);

const chromium = chromiumLaunchOptions();

/** What the client promises of its chats holds in a build that keeps their history, too. */
const WITH_STORED_HISTORY = { VITE_ENABLE_BOUNDED_HISTORY: "true" };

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
          exclude: ["**/*.browser.test.ts", "client/conversations/storedHistory/**"],
          testTimeout: 20_000,
          expect: { poll: { timeout: 10_000 } },
        },
      },
      {
        test: {
          name: "stored history",
          sequence: { groupOrder: 1 },
          include: [
            "client/conversations/{storedHistory,history}/*.test.ts",
            "client/conversations/{conversations,liveChanges}.test.ts",
            "client/conversations/sending/allOfSending.test.ts",
          ],
          env: WITH_STORED_HISTORY,
          setupFiles: "client/conversations/testing/ownDatabases.ts",
          testTimeout: 20_000,
          expect: { poll: { timeout: 10_000 } },
        },
      },
      componentTests("components", {
        include: ["client/**/*.browser.test.{ts,tsx}"],
        exclude: ["client/thread/boundedHistory/**"],
      }),
      componentTests("bounded thread", {
        include: ["client/thread/{boundedHistory,scroll}/*.browser.test.tsx"],
        env: WITH_STORED_HISTORY,
      }),
      {
        test: {
          name: "flows",
          // Starting a worker and a browser for each file takes longer than some of them.
          isolate: false,
          unstubEnvs: true,
          sequence: { groupOrder: 3 },
          maxWorkers: BROWSER_WORKERS,
          include: ["e2e/**/*.e2e.ts"],
          globalSetup: "e2e/harness/sharedBuild.ts",
          // Each start of the desktop application is that of a whole browser, and some flows need three.
          testTimeout: 180_000,
          hookTimeout: 60_000,
          expect: { poll: { timeout: 15_000 } },
        },
      },
    ],
  },
});

function componentTests(name: string, test: { include: string[]; exclude?: string[]; env?: Record<string, string> }) {
  return {
    plugins: [react(), emojiTable(), segmenterFiles(), withoutEditorExtensions()],
    publicDir: "resources/public",
    cacheDir: process.env.VELMO_CACHE_DIR,
    // Without the entries Vite finds a dependency late and reloads the page in the middle of a test.
    optimizeDeps: { entries: ["client/index.html", "client/**/*.browser.test.{ts,tsx}"] },
    test: {
      ...test,
      name,
      sequence: { groupOrder: 2 },
      maxWorkers: BROWSER_WORKERS,
      testTimeout: 60_000,
      expect: { poll: { timeout: 10_000 } },
      browser: {
        enabled: true,
        headless: true,
        screenshotFailures: false,
        viewport: { width: 1280, height: 800 },
        provider: playwright({
          launchOptions: { ...chromium, args: [...chromium.args, ...FAKE_DEVICES, ...SHORT_VISITS] },
          contextOptions: { locale: "ru-RU" },
        }),
        instances: [{ browser: "chromium" as const }],
      },
    },
  };
}
