import { chromium } from "playwright";
import type { XDisplay } from "../../platform/velmoInput/testing/xDisplay.ts";
import { chromiumLaunchOptions } from "../../scripts/chromium.ts";

/** A program on that display: one field as large as the screen. */
export async function openEditor({ name }: XDisplay) {
  const { executablePath, args } = chromiumLaunchOptions("full");
  const browser = await chromium.launch({
    executablePath,
    args: [...args, "--window-position=0,0", "--window-size=1920,1080"],
    headless: false,
    env: { ...process.env, DISPLAY: name },
  });
  const page = await browser.newPage({ viewport: null });
  await page.setContent('<textarea style="position: fixed; inset: 0; font-size: 40px"></textarea>');
  return {
    text: () => page.locator("textarea").inputValue(),
    [Symbol.asyncDispose]: () => browser.close(),
  };
}
