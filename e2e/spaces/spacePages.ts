import type { Page } from "playwright";
import { chooseSpace, menuItem } from "../groups/groupPages.ts";
import { button } from "../harness/screen.ts";

export const spacePage = (page: Page) => page.getByRole("region", { name: "Настройки пространства" });
export const spaceTab = (page: Page, name: string) => spacePage(page).getByRole("tab", { name });

/** On a phone a space only narrows the list, whose heading leads on to the page. */
export async function showSpacePage(page: Page, tab = "Участники"): Promise<void> {
  await chooseSpace(page);
  await page.locator(".sidebarPlace").click();
  await spaceTab(page, tab).click();
  await spacePage(page).getByRole("listitem").first().waitFor();
}

/** A menu closes when its row scrolls, so the row stands still before the press. A press on a locked one would scroll. */
export async function chooseFromMenu(page: Page, menu: string, item: string): Promise<void> {
  await page.getByRole("button", { name: menu, exact: true, disabled: false }).hover();
  await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve))));
  await button(page, menu).click();
  const choice = menuItem(page, item);
  try {
    await choice.click({ timeout: 5000 });
  } catch {
    // A page that scrolls or is drawn anew meanwhile closes the menu.
    if ((await choice.count()) === 0) await button(page, menu).click();
    await choice.click();
  }
}
