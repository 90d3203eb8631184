import type { Page } from "playwright";
import { button } from "../harness/screen.ts";

/** Answers a call that rang before the page was opened. */
export async function answerRingingCall(page: Page, choice = "Принять"): Promise<void> {
  await openRingingCall(page);
  await button(page, choice).click();
}

export async function openRingingCall(page: Page): Promise<void> {
  await page.locator(".callStrip", { hasText: "Входящий звонок" }).click();
  await button(page, "Принять").waitFor();
}
