import axe from "axe-core";
import type { Page } from "playwright";
import { expect } from "vitest";
import { preparePerson, STILL, type PersonWindow, visitAs } from "./browser.ts";
import { usesExternalMedia } from "./callMedia.ts";
import { test as flowTest } from "./fixtures.ts";
import { settle, showTheme, type MainScreen } from "./screen.ts";

const WHOLE_CHECK = ["wcag2a", "wcag2aa", "wcag21a", "wcag21aa"];
/** All that another theme can change. */
const COLOURS = ["color-contrast"];

// The window is the cost, so screens share one. Each has a server of its own, and with it an empty storage.
// A page keeps memory of those that were loaded before it, so after some screens the window is replaced.
const SCREENS_IN_A_WINDOW = 8;
let shared: PersonWindow | undefined;
let checked = 0;

const test = flowTest.extend<{ page: Page }>({
  page: async ({ browser, server, task }, provide) => {
    if (shared && !(await leaveScreen(shared))) shared = undefined;
    const { page, context, errors } = (shared ??= await preparePerson(browser, server, STILL));
    await provide(page);
    const uncaught = errors.splice(0);
    if (++checked % SCREENS_IN_A_WINDOW === 0 || task.result?.state === "fail" || context.pages().length > 1) {
      shared = undefined;
      await context.close();
    } else {
      await page.unrouteAll();
      await page.mouse.move(0, 0);
    }
    expect(uncaught).toEqual([]);
  },
});

/** Chromium itself may crash while it lets go of a page that held a call, which is no fault of the next screen. */
async function leaveScreen({ page, context }: PersonWindow): Promise<boolean> {
  const hasLeft = await page.goto("about:blank").then(
    () => true,
    () => false,
  );
  if (!hasLeft) await context.close();
  return hasLeft;
}

/** Called once by each subject's `accessibility.e2e.ts`. */
export function checkScreens(screens: readonly MainScreen[]): void {
  test.for(screens)("«$name» passes the accessibility check in every theme", async (screen, { server, page, skip }) => {
    skip(usesExternalMedia && screen.needsOwnMedia === true);
    await screen.prepare?.(server);
    await page.emulateMedia({ colorScheme: screen.alwaysDark ? "dark" : "light" });
    await visitAs(page, server, screen.person, screen.path);
    await screen.reach(page);
    await page.evaluate(axe.source);
    const faults = await findFaults(page, WHOLE_CHECK, screen);
    for (const theme of screen.alwaysDark ? [] : (["telegram", "dark"] as const)) {
      await showTheme(page, theme);
      faults.push(...(await findFaults(page, COLOURS, screen)));
    }
    expect(faults).toEqual([]);
  });
}

async function findFaults(page: Page, runOnly: string[], { waivedRule }: MainScreen): Promise<string[]> {
  await settle(page);
  const options: axe.RunOptions = { runOnly, resultTypes: ["violations"] };
  const { violations } = await page.evaluate<axe.AxeResults>(`axe.run(${JSON.stringify(options)})`);
  const theme = await page.locator("html").getAttribute("data-theme");
  return violations
    .filter(({ id }) => id !== waivedRule)
    .flatMap(({ id, nodes }) => nodes.map(({ html }) => `${theme}, ${id}: ${html}`));
}
