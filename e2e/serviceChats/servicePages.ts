/*
 * Finds the service panel by its accessible name and opens the print shop's profile through the
 * chat search, for tests to share.
 */
import type { Page } from "playwright";
import { PRINT_SHOP } from "../../platform/messenger/resources/serviceRequests/sampleVisitedSpace.ts";

export const servicePanel = (page: Page) => page.getByRole("region", { name: "Сервисное обслуживание" });

/** The print shop, of which the bank's people are clients. */
export async function showProfile(page: Page): Promise<void> {
  await page.getByLabel("Поиск по чатам").fill("типография");
  await page.getByRole("region", { name: "Клиентский сервис" }).getByText(PRINT_SHOP.title).click();
  // Callers may act in the chat as soon as this resolves.
  await page.getByLabel("Сообщение").waitFor();
}
