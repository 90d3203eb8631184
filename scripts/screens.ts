// Pictures of the main screens at three widths in all themes, into screens/. Arguments choose screens by
// name or by subject.
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import type { Theme } from "../client/session/record/deviceLookRules.ts";
import { launchBrowser, openPerson } from "../e2e/harness/browser.ts";
import { obtainClientBuild } from "../e2e/harness/clientBuild.ts";
import { mainScreens } from "../e2e/harness/mainScreens.ts";
import { settle, showTheme, type MainScreen } from "../e2e/harness/screen.ts";
import { startMessengerServer } from "../platform/messenger/server.ts";
import { ROOT } from "./buildClient.ts";
import { requireChromium } from "./requireChromium.ts";

const VIEWPORTS = {
  phone: { width: 390, height: 844 },
  tablet: { width: 900, height: 1100 },
  desktop: { width: 1440, height: 900 },
};

type Width = keyof typeof VIEWPORTS;

const THEMES: readonly Theme[] = ["light", "telegram", "dark"];

requireChromium();
const folder = join(ROOT, "screens");
const chosen = process.argv.slice(2);
mkdirSync(folder, { recursive: true });
const [build, browser] = await Promise.all([obtainClientBuild(), launchBrowser()]);
try {
  for (const screen of await mainScreens()) {
    if (chosen.length > 0 && !chosen.includes(screen.name) && !chosen.includes(screen.subject)) continue;
    const taken = (Object.keys(VIEWPORTS) as Width[]).map((width) =>
      photograph(screen, width).catch((error: unknown) => {
        process.exitCode = 1;
        console.error(`${screen.name} was not reached on a ${width}:`, error);
      }),
    );
    await Promise.all(taken);
    console.log(`screens/${screen.name}-*.png`);
  }
} finally {
  await Promise.all([browser.close(), build.remove()]);
}

/** Each width has a server of its own, since looking at a chat reads it. */
async function photograph(screen: MainScreen, width: Width): Promise<void> {
  const server = await startMessengerServer({ clientDir: build.dir, answers: false });
  try {
    await screen.prepare?.(server);
    const options = { path: screen.path, viewport: VIEWPORTS[width], colorScheme: "light" } as const;
    const { page, context } = await openPerson(browser, server, screen.person, options);
    await screen.reach(page);
    for (const theme of screen.alwaysDark ? (["dark"] as const) : THEMES) {
      await showTheme(page, theme);
      await settle(page);
      await page.screenshot({ path: join(folder, `${screen.name}-${width}-${theme}.png`) });
    }
    await context.close();
  } finally {
    await server.close();
  }
}
