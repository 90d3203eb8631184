// Pictures of the main screens at three widths in two themes, into screens/. Arguments choose screens by
// name or by subject.
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { launchBrowser, openPerson } from "../e2e/harness/browser.ts";
import { obtainClientBuild } from "../e2e/harness/clientBuild.ts";
import { mainScreens } from "../e2e/harness/mainScreens.ts";
import { settle, type MainScreen } from "../e2e/harness/screen.ts";
import { startMessengerServer } from "../platform/messenger/server.ts";
import { ROOT } from "./buildClient.ts";
import { requireChromium } from "./requireChromium.ts";

const VIEWPORTS = {
  phone: { width: 390, height: 844 },
  tablet: { width: 900, height: 1100 },
  desktop: { width: 1440, height: 900 },
};

requireChromium();
const folder = join(ROOT, "screens");
const chosen = process.argv.slice(2);
mkdirSync(folder, { recursive: true });
const [build, browser] = await Promise.all([obtainClientBuild(), launchBrowser()]);
try {
  for (const screen of await mainScreens()) {
    if (chosen.length > 0 && !chosen.includes(screen.name) && !chosen.includes(screen.subject)) continue;
    const widths = Object.keys(VIEWPORTS) as (keyof typeof VIEWPORTS)[];
    await Promise.all(
      widths.flatMap((width) => [photograph(screen, width, "light"), photograph(screen, width, "dark")]),
    );
    console.log(`screens/${screen.name}-*.png`);
  }
} finally {
  await Promise.all([browser.close(), build.remove()]);
}

/** Each picture has a server of its own, since looking at a chat reads it. */
async function photograph(screen: MainScreen, width: keyof typeof VIEWPORTS, colorScheme: "light" | "dark") {
  const server = await startMessengerServer({ clientDir: build.dir, answers: false });
  try {
    await screen.prepare?.(server);
    const options = { path: screen.path, viewport: VIEWPORTS[width], colorScheme };
    const { page, context } = await openPerson(browser, server, screen.person, options);
    await screen.reach(page);
    await settle(page);
    await page.screenshot({ path: join(folder, `${screen.name}-${width}-${colorScheme}.png`) });
    await context.close();
  } finally {
    await server.close();
  }
}
