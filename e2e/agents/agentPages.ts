import type { Page } from "playwright";
import { button } from "../harness/screen.ts";
import { showSpacePage } from "../spaces/spacePages.ts";

export const editor = (page: Page) => page.getByRole("region", { name: "AI-агент", exact: true });
export const textField = (page: Page, name: string) => page.getByRole("group", { name, exact: true });
export const saveButton = (page: Page) => page.locator(".saveBar .button-primary");

export async function showAgentsTab(page: Page): Promise<void> {
  await showSpacePage(page, "ИИ-Агенты");
  await button(page, "Создать ИИ-агента").waitFor();
}

export async function editAgent(page: Page, name: string): Promise<void> {
  await button(page, `Действия AI-агента ${name}`).click();
  await page.getByRole("menuitem", { name: "Редактировать" }).click();
  await page.getByLabel("Тип агента").waitFor();
}

/** From the tab, up to the view that shows the bot's token. */
export async function createBot(page: Page, username: string): Promise<void> {
  await button(page, "Создать ИИ-агента").click();
  await page.getByLabel("Тип агента").selectOption("telegram_bot");
  await page.getByLabel("Название").fill("Бот заявок");
  await page.getByLabel("Имя бота").fill(username);
  await saveButton(page).click();
  await page.getByLabel("Токен · сохраните до закрытия").waitFor();
}
