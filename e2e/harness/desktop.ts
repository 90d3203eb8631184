import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type Browser, chromium, type Locator, type Page } from "playwright";
import { inject, vi } from "vitest";
import { type HostUnderTest, startHostUnderTest } from "../../platform/electron/testing/hostUnderTest.ts";
import { buildHost } from "../../scripts/buildHost.ts";
import { hostEnvironment } from "../../scripts/desktop.ts";
import type { Person } from "./browser.ts";
import { type Evidence, gatherEvidence, showEvidence } from "./evidence.ts";
import { test as flowTest } from "./fixtures.ts";
import { prepareRoomProfile } from "./room.ts";

/** The application, running on the stand-in shell. */
export interface DesktopApp extends HostUnderTest {
  profileDir: string;
  /** Waits until the window has loaded. Ask again after a crash or a restart: the old `page` stays dead. */
  window(address?: RegExp): Promise<DesktopWindow>;
}

export interface DesktopWindow {
  id: number;
  /** Under Playwright it always believes that it is visible and focused; only the host's events tell it otherwise. */
  page: Page;
  /** What the shell knows of the window just now; undefined once it is destroyed. */
  state(): Promise<WindowState | undefined>;
}

type WindowState = Awaited<ReturnType<HostUnderTest["controls"]["windows"]>>[number];

interface DesktopFixtures {
  hostMain: string;
  /** Starts the application, in a new profile unless one is named. It may be a meeting room's. */
  startDesktop: (options?: { profileDir?: string; argv?: string[]; asRoom?: boolean }) => Promise<DesktopApp>;
  /** Starts it and returns once the person is signed in and their socket is open. */
  openDesktop: (person: Person) => Promise<{ app: DesktopApp; main: DesktopWindow }>;
}

export const MAIN_WINDOW = /^app:\/\/renderer\/index\.html$/;
export const MINI_WINDOW = /desktopMiniCall=1/;

const WAIT = { timeout: 60_000, interval: 50 };

/** A flow test in host windows. An uncaught error in the host or in any page is a failure. */
export const test = flowTest.extend<DesktopFixtures>({
  hostMain: [
    // oxlint-disable-next-line no-empty-pattern -- the runner reads a fixture's needs from this pattern
    async ({}, provide) => {
      const outDir = await mkdtemp(join(tmpdir(), "velmo-host-"));
      await provide((await buildHost({ shell: "stand-in", outDir, clientDir: inject("clientDir") })).main);
      await rm(outDir, { recursive: true });
    },
    { scope: "worker" },
  ],

  startDesktop: async ({ hostMain, server, evidence, task }, provide) => {
    const profiles = await mkdtemp(join(tmpdir(), "velmo-profiles-"));
    const apps: DesktopApp[] = [];
    const uncaught: string[] = [];
    await provide(async ({ profileDir = join(profiles, String(apps.length)), argv, asRoom } = {}) => {
      if (asRoom) await prepareRoomProfile(profileDir);
      const host = startHostUnderTest(hostMain, hostEnvironment(server.origin, profileDir), argv);
      const stop = async () => {
        // One that only hands its link to the running application ends by itself, at any moment.
        const records = await host.controls.records().catch((error: unknown) => {
          if (host.process().connected) throw error;
        });
        if (records) uncaught.push(...records.uncaught);
        await host.stop();
      };
      const app = { ...host, profileDir, stop, window: windowFinder(host, evidence) };
      apps.push(app);
      return app;
    });
    if (task.result?.state === "fail") await showEvidence(evidence.splice(0), task.name);
    await Promise.all(apps.map((app) => app.stop()));
    await rm(profiles, { recursive: true, maxRetries: 5 });
    if (uncaught.length > 0) throw new Error(`Uncaught in the host or a page:\n${uncaught.join("\n")}`);
  },

  openDesktop: async ({ startDesktop, server }, provide) => {
    await provide(async (person) => {
      const app = await startDesktop();
      const main = await app.window();
      await main.page.getByLabel("Номер телефона", { exact: true }).waitFor();
      await main.page.evaluate((session) => {
        localStorage.setItem("velmo.device.id", session.currentDevice?.device_id ?? "");
        velmoDesktop?.writeSession(session);
      }, server.mintSession(person.id));
      await main.page.reload();
      await main.page.locator(".chatRow").first().waitFor();
      await vi.waitUntil(() => server.sockets.count(person.id) > 0, WAIT);
      return { app, main };
    });
  },
});

/** The heading of the open chat. */
export function chatHeading({ page }: DesktopWindow, title: string): Locator {
  return page.getByRole("region", { name: "Переписка" }).getByRole("heading", { name: title });
}

export function chatRow({ page }: DesktopWindow, title: string): Locator {
  return page.locator(".chatRow").filter({ has: page.locator("strong", { hasText: title }) });
}

/** The address of the window in which the host's pages and questions hold this text. */
export const pageWith = (text: string) => new RegExp(encodeURIComponent(text));

/** For a click that closes its window, and that Playwright would therefore never see finish. */
export function clickAndLeave(button: Locator): Promise<void> {
  return button
    .evaluate((element: HTMLElement) => element.click())
    .catch((error: Error) => {
      if (!error.message.includes("closed")) throw error;
    });
}

function windowFinder({ controls }: HostUnderTest, evidence: Evidence[]): DesktopApp["window"] {
  return async (address = MAIN_WINDOW) => {
    const isWanted = ({ url, loading, crashed }: WindowState) => address.test(url) && !loading && !crashed;
    const { id, targetId } = await vi.waitUntil(async () => (await controls.windows()).find(isWanted), WAIT);
    // A connection of its own, since Playwright never takes back a page that it has seen crash.
    const browser = await chromium.connectOverCDP(await controls.debuggingAddress(), { noDefaults: true });
    const page = await findPage(browser, targetId);
    evidence.push(await gatherEvidence(page));
    page.setDefaultTimeout(WAIT.timeout);
    return { id, page, state: async () => (await controls.windows()).find((window) => window.id === id) };
  };
}

async function findPage(browser: Browser, targetId: string): Promise<Page> {
  for (const page of browser.contexts().flatMap((context) => context.pages())) {
    const session = await page.context().newCDPSession(page);
    const { targetInfo } = await session.send("Target.getTargetInfo");
    if (targetInfo.targetId === targetId) return page;
  }
  throw new Error("The window has closed");
}
