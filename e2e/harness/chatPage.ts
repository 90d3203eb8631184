import type { Page } from "playwright";
import { expect } from "vitest";

export const field = (page: Page) => page.locator(".composerRichInput");
export const fieldText = (page: Page) => expect.poll(async () => (await field(page).innerText()).trim());
export const chatRow = (page: Page, title: string) =>
  page.locator(".chatRow").filter({ has: page.locator(".chatRowHead strong", { hasText: title }) });
export const bubbles = (page: Page, text: string) => page.locator("[data-message-id]").filter({ hasText: text });
export const resendButton = (page: Page) => page.locator(".bubbleFailed").getByRole("button");

/** Returns with the messages shown and the focus in the composer. */
export async function openChat(page: Page, title: string): Promise<void> {
  await chatRow(page, title).click();
  await page.locator(".composerRichInput:focus").waitFor();
  await page.locator("[data-message-id]").last().waitFor();
}

export async function write(page: Page, text: string): Promise<void> {
  await page.keyboard.insertText(text);
  await page.keyboard.press("Enter");
}

/** `question` is what it asks of somebody who has not sent everything. */
export async function signOut(page: Page, question?: string): Promise<void> {
  await page.getByRole("button", { name: "Открыть профиль", exact: true }).click({ button: "right" });
  await page.getByRole("menuitem", { name: "Выйти" }).click();
  if (question) await page.getByRole("alertdialog", { name: question }).getByText("Выйти и удалить").last().click();
  await page.getByLabel("Номер телефона", { exact: true }).waitFor();
}
