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

export async function chooseFromMenu(page: Page, menu: string, item: string): Promise<void> {
  await button(page, menu).click();
  await menuItem(page, item).click();
}
