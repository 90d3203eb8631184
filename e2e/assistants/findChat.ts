import type { Page } from "playwright";
import { row } from "../harness/screen.ts";

/** The list draws only the rows on screen, and an old chat lies below them. */
export async function findChat(page: Page, title: string): Promise<void> {
  await page.locator(".chatRow").first().hover();
  await page.mouse.wheel(0, 5000);
  await row(page, title).waitFor();
}
