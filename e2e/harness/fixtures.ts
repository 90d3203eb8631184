import type { Browser, BrowserContext } from "playwright";
import { test as plainTest, inject } from "vitest";
import {
  startMessengerServer,
  type MessengerServer,
  type MessengerServerOptions,
} from "../../platform/messenger/server.ts";
import { launchBrowser, openPerson, STILL, type Person, type PersonOptions, type PersonWindow } from "./browser.ts";
import { type Evidence, gatherEvidence, showEvidence } from "./evidence.ts";

interface FlowFixtures {
  browser: Browser;
  /**
   * Change them for a suite with `test.override`, and for a file with a test of its own, made by `test.extend`: the
   * next file of this worker gets the same `test`.
   */
  serverOptions: MessengerServerOptions;
  server: MessengerServer;
  /** Of all windows, so that each is looked at before any is closed. */
  evidence: Evidence[];
  openPerson: (person: Person | null, options?: PersonOptions) => Promise<PersonWindow>;
}

/** One for all files of this worker, and for every test that extends the one below. */
let running: Promise<Browser> | undefined;

/** A test with a server of its own, in which an uncaught error of any page is a failure. */
export const test = plainTest.extend<FlowFixtures>({
  browser: [
    // oxlint-disable-next-line no-empty-pattern -- the runner reads a fixture's needs from this pattern
    async ({}, provide) => {
      const browser = await (running ??= launchBrowser());
      await provide(browser);
      await browser.close();
    },
    { scope: "worker" },
  ],

  serverOptions: {},

  server: async ({ serverOptions }, provide) => {
    const server = await startMessengerServer({ clientDir: inject("clientDir"), answers: false, ...serverOptions });
    await provide(server);
    await server.close();
  },

  // oxlint-disable-next-line no-empty-pattern -- the runner reads a fixture's needs from this pattern
  evidence: async ({}, provide) => provide([]),

  openPerson: async ({ browser, server, evidence, task }, provide) => {
    const windows: PersonWindow[] = [];
    const watch = async (context: BrowserContext) => void evidence.push(await gatherEvidence(context));
    await provide(async (person, options) => {
      const opened = await openPerson(browser, server, person, { ...STILL, watch, ...options });
      windows.push(opened);
      return opened;
    });
    const errors = windows.flatMap((opened) => opened.errors);
    if (errors.length > 0 || task.result?.state === "fail") await showEvidence(evidence.splice(0), task.name);
    await Promise.all(windows.map(({ context }) => context.close()));
    if (errors.length > 0) {
      throw new Error(
        `Uncaught in a page:\n${errors.map((error) => error.stack || `${error.name}: ${error.message}`).join("\n")}`,
      );
    }
  },
});
