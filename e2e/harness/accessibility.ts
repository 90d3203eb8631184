import axe from "axe-core";
import type { Page } from "playwright";
import { expect } from "vitest";
import { usesExternalMedia } from "./callMedia.ts";
import { test } from "./fixtures.ts";
import { settle, showTheme, type MainScreen } from "./screen.ts";

const WHOLE_CHECK = ["wcag2a", "wcag2aa", "wcag21a", "wcag21aa"];
/** All that another theme can change. */
const COLOURS = ["color-contrast"];

/** Called once by each subject's `accessibility.e2e.ts`. */
export function checkScreens(screens: readonly MainScreen[]): void {
  test.for(screens)(
    "«$name» passes the accessibility check in every theme",
    async (screen, { server, openPerson, skip }) => {
      skip(usesExternalMedia && screen.needsOwnMedia === true);
      await screen.prepare?.(server);
      const colorScheme = screen.alwaysDark ? "dark" : "light";
      const { page } = await openPerson(screen.person, { path: screen.path, colorScheme });
      await screen.reach(page);
      await page.evaluate(axe.source);
      const faults = await findFaults(page, WHOLE_CHECK, screen);
      for (const theme of screen.alwaysDark ? [] : (["telegram", "dark"] as const)) {
        await showTheme(page, theme);
        faults.push(...(await findFaults(page, COLOURS, screen)));
      }
      expect(faults).toEqual([]);
    },
  );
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
