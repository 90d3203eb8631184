import axe from "axe-core";
import { expect } from "vitest";
import { test } from "./harness/fixtures.ts";
import { mainScreens } from "./harness/mainScreens.ts";
import { settle } from "./harness/screen.ts";

test.for(await mainScreens())(
  "$subject: $name passes the accessibility check in both themes",
  async (screen, { server, openPerson }) => {
    await screen.prepare?.(server);
    const { page } = await openPerson(screen.person, { path: screen.path });
    await screen.reach(page);
    await page.evaluate(axe.source);
    for (const colorScheme of ["light", "dark"] as const) {
      await page.emulateMedia({ colorScheme });
      await page.locator(`html[data-theme=${colorScheme}]`).waitFor();
      await settle(page);
      const { violations } = await page.evaluate<axe.AxeResults>(
        `axe.run({ runOnly: ["wcag2a", "wcag2aa", "wcag21a", "wcag21aa"] })`,
      );
      const faults = violations.filter(({ id }) => id !== screen.waivedRule);
      expect(faults.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${colorScheme}, ${id}: ${html}`))).toEqual([]);
    }
  },
);
