import type { Page } from "playwright";
import { button, showChat } from "../harness/screen.ts";

export const tab = (page: Page, name: string | RegExp) => page.getByRole("tab", { name });

/** The page of the person or the group that a chat of the list is with. */
export async function showPageOf(page: Page, title: string): Promise<void> {
  await showChat(page, title);
  await button(page, `Открыть данные: ${title}`).click();
  await tab(page, /Медиа\s*\d/).waitFor();
}

export async function showTab(page: Page, name: string): Promise<void> {
  await tab(page, name).click();
  await page.getByRole("tabpanel", { name }).getByRole("button").first().waitFor();
}
