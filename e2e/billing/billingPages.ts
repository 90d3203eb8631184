/*
 * Brings a page to the billing tab of a space and finds the payment buttons there; the provider's
 * form sits in a frame, so it has a locator of its own.
 */
import type { Page } from "playwright";
import { showSpacePage, spacePage, spaceTab } from "../spaces/spacePages.ts";

export async function showBilling(page: Page): Promise<void> {
  await showSpacePage(page);
  await spaceTab(page, "Биллинг").click();
  await spacePage(page).getByText("Текущий баланс", { exact: true }).waitFor();
}

/** The two buttons under what is paid. */
export const payment = (page: Page, purpose: string) => page.getByRole("group", { name: purpose });

export const providerPage = (page: Page) => page.frameLocator('iframe[title="Оплата Robokassa"]');
