import type { Page } from "playwright";
import { button, row } from "../harness/screen.ts";

export const menuItem = (page: Page, name: string | RegExp) => page.getByRole("menuitem", { name });

export async function create(page: Page, what: string | RegExp): Promise<void> {
  await button(page, "Открыть меню создания").click();
  await menuItem(page, what).click();
}

/** The rail has the space on a desktop, the chips above the list on a phone. */
export async function chooseSpace(page: Page): Promise<void> {
  await page.locator(".chatRow").first().waitFor();
  await page.locator(".rail, .sidebar [role=tablist]").getByText("Северный банк", { exact: true }).click();
}

export async function showGroupPage(page: Page, title: string): Promise<void> {
  await row(page, title).click();
  await button(page, `Открыть данные: ${title}`).click();
  await page.getByRole("list", { name: "Участники по алфавиту" }).getByRole("listitem").first().waitFor();
}
