import type { Page } from "playwright";

export const item = (page: Page, name: string | RegExp) => page.getByRole("menuitem", { name, exact: true });
export const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
export const railFolder = (page: Page, title: string) => page.locator(".railSpaceFolder", { hasText: title });

/** Through the rail, or through a phone's chips. */
export async function showRetailFolder(page: Page): Promise<void> {
  await railFolder(page, "Розница")
    .or(page.getByRole("tab", { name: "Розница" }))
    .click();
  await page.getByRole("heading", { name: "Северный банк: Розница" }).waitFor();
}

export async function create(page: Page, what: string): Promise<void> {
  await button(page, "Открыть меню создания").click();
  await item(page, what).click();
}
