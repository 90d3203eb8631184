import axe from "axe-core";
import type { Page } from "playwright";
import { expect } from "vitest";
import { preparePerson, type PersonWindow, visitAs } from "./harness/browser.ts";
import { test as flowTest } from "./harness/fixtures.ts";
import { mainScreens, SUBJECTS_VARIABLE } from "./harness/mainScreens.ts";
import { settle } from "./harness/screen.ts";

// The window is the cost, so screens share one. Each has a server of its own, and with it an empty storage.
// A page keeps memory of those that were loaded before it, so after some screens the window is replaced.
const SCREENS_IN_A_WINDOW = 8;
let shared: PersonWindow | undefined;
let checked = 0;

const test = flowTest.extend<{ page: Page }>({
  page: async ({ browser, server, task }, provide) => {
    const { page, context, errors } = (shared ??= await preparePerson(browser, server, null));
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

const subjects = process.env[SUBJECTS_VARIABLE]?.split(",");
const screens = (await mainScreens()).filter(({ subject }) => subjects?.includes(subject) ?? true);

test.for(screens)("$subject: $name passes the accessibility check in both themes", async (screen, { server, page }) => {
  await screen.prepare?.(server);
  await page.emulateMedia({ colorScheme: "light" });
  await visitAs(page, server, screen.person, screen.path);
  await screen.reach(page);
  await page.evaluate(axe.source);
  for (const colorScheme of screen.alwaysDark ? (["dark"] as const) : (["light", "dark"] as const)) {
    await page.emulateMedia({ colorScheme });
    await page.locator(`html[data-theme=${colorScheme}]`).waitFor();
    await settle(page);
    const { violations } = await page.evaluate<axe.AxeResults>(
      `axe.run({ runOnly: ["wcag2a", "wcag2aa", "wcag21a", "wcag21aa"], resultTypes: ["violations"] })`,
    );
    const faults = violations.filter(({ id }) => id !== screen.waivedRule);
    expect(faults.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${colorScheme}, ${id}: ${html}`))).toEqual([]);
  }
});
