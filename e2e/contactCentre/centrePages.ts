/*
 * Gives the contact centre tests exact-name lookups for lists and buttons, and a way into the
 * centre, which counts as open once its list of client queues is there.
 */
import type { Page } from "playwright";
import { chooseSpace } from "../groups/groupPages.ts";
import { chooseFromMenu, spacePage, spaceTab } from "../spaces/spacePages.ts";

export const list = (page: Page, name: string) => spacePage(page).getByRole("list", { name, exact: true });
export const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });

export async function showContactCentre(page: Page): Promise<void> {
  await chooseSpace(page);
  await page.locator(".sidebarPlace").click();
  await spaceTab(page, "Контакт-центр").click();
  await list(page, "Клиентские очереди").waitFor();
}

/**
 * The menu is found by its full label, row name included.
 */
export async function editRow(page: Page, menu: string): Promise<void> {
  await chooseFromMenu(page, menu, "Редактировать");
}
