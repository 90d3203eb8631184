import type { Page } from "playwright";

/** Through the menu of the last message that holds the text. */
export async function chooseFor(page: Page, text: string, item: string): Promise<void> {
  await page.locator("[data-message-id] .bubble", { hasText: text }).last().click({ button: "right" });
  await page.getByRole("menuitem", { name: item, exact: true }).click();
}

export const picker = (page: Page) => page.getByRole("dialog", { name: "Выбор чата для пересылки" });
