import type { Page } from "playwright";
import { EVENT_CHAT } from "../../platform/messenger/resources/eventRuns/sampleEvent.ts";
import { button, row, showChat } from "../harness/screen.ts";

/** The list draws only the rows on screen. */
export async function showOlderChat(page: Page, title: string): Promise<void> {
  await page.locator(".chatRow").first().hover();
  while (!(await row(page, title).isVisible())) await page.mouse.wheel(0, 200);
  await showChat(page, title);
}

export async function showPollChat(page: Page): Promise<void> {
  await showOlderChat(page, EVENT_CHAT.title);
  await page.locator(".pollOption:enabled").last().waitFor();
}

export async function openPollComposer(page: Page): Promise<void> {
  await page.getByRole("button", { name: "Вложения", exact: true }).click();
  await page.getByRole("menuitem", { name: "Опрос" }).click();
  await page.getByLabel("Вопрос", { exact: true }).waitFor();
}

export async function showPollsTab(page: Page): Promise<void> {
  await button(page, /^Открыть данные/).click();
  await page.getByRole("tab", { name: /Опросы/ }).click();
  await page.locator(".pollList .pollOption:enabled").last().waitFor();
}
