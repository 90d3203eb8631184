import type { Locator, Page } from "playwright";
import { sampleArchives } from "../../platform/messenger/resources/imports/sampleArchives.ts";
import { menuItem } from "../groups/groupPages.ts";
import { button, row } from "../harness/screen.ts";

export const telegramImportDialog = (page: Page) => page.getByRole("dialog", { name: "Импорт Telegram" });

export async function chooseArchive(
  page: Page,
  item: Locator,
  name: keyof ReturnType<typeof sampleArchives>,
): Promise<void> {
  const chooser = page.waitForEvent("filechooser");
  await item.click();
  const buffer = Buffer.from(sampleArchives()[name]);
  await (await chooser).setFiles({ name, mimeType: "application/zip", buffer });
}

/** Up to the choice of who its authors are. */
export async function uploadChat(page: Page, title: string): Promise<void> {
  await row(page, title).click();
  await button(page, "Действия чата").click();
  await menuItem(page, "Импорт из Telegram").click();
  await chooseArchive(page, menuItem(page, "Импортировать историю…"), "chat-export.zip");
  await button(page, "Начать импорт").waitFor();
}

/** Into the folder that the rail shows. */
export async function uploadForum(page: Page, folder: string): Promise<void> {
  await page.locator(".rail").getByText(folder, { exact: true }).click({ button: "right" });
  await chooseArchive(page, menuItem(page, "Импорт форума Telegram"), "forum-export.zip");
  await button(page, "Начать импорт").waitFor();
}
