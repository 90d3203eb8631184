import type { Page } from "playwright";
import type { Theme } from "../../client/session/record/deviceLookRules.ts";
import type { MessengerServer } from "../../platform/messenger/server.ts";
import type { Person } from "./browser.ts";

/** A screen and the way to it from a freshly opened page, at any width. */
export interface MainScreen {
  name: string;
  person: Person | null;
  path?: string;
  /** What has to have happened on the server before the page opens. */
  prepare?(server: MessengerServer): Promise<unknown>;
  reach(page: Page): Promise<unknown>;
  /** Whatever theme the system prefers. */
  alwaysDark?: true;
  /** An accessibility rule that this screen breaks on purpose. */
  waivedRule?: string;
  /** It needs people without a page, or another control of the media server that comes along. */
  needsOwnMedia?: true;
}

/** Waits until nothing loads any more, and ends what moves: out of sight, a movement may never end by itself. */
export async function settle(page: Page): Promise<void> {
  await page.waitForLoadState("networkidle");
  await page.evaluate(async () => {
    await document.fonts.ready;
    for (const animation of document.getAnimations()) {
      if (animation.effect?.getTiming().iterations !== Infinity) animation.finish();
    }
  });
}

/** Of a page that follows the system, which knows only two. The third is a choice in the settings. */
export async function showTheme(page: Page, theme: Theme): Promise<void> {
  await page.emulateMedia({ colorScheme: theme === "dark" ? "dark" : "light" });
  if (theme === "telegram") await page.evaluate((name) => void (document.documentElement.dataset.theme = name), theme);
  await page.locator(`html[data-theme=${theme}]`).waitFor({ state: "attached" });
}

export const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name });
export const row = (page: Page, title: string) => page.locator(".chatRowHead", { hasText: title });

export async function showChat(page: Page, title: string): Promise<void> {
  await row(page, title).click();
  await page.locator("[data-message-id]").last().waitFor();
  await page.locator(".composerRichInput").waitFor();
}
