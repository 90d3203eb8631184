import type { Page } from "playwright";

export const named = (page: Page, name: string) => page.getByRole("button", { name, exact: true });

export async function openPicker(page: Page, mode: "Эмодзи" | "Стикеры"): Promise<void> {
  await named(page, "Эмодзи и стикеры").click();
  await page.getByRole("tab", { name: mode }).click();
}

export async function openReactionPicker(page: Page, text: string): Promise<void> {
  await page.locator(".bubble", { hasText: text }).click({ button: "right" });
  await page.getByRole("menuitem", { name: "Выбрать другую реакцию" }).click();
  await page.locator(".picker input:focus").waitFor();
}
