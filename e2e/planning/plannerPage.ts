import type { Page } from "playwright";
import { button } from "../harness/screen.ts";

export const invitees = (page: Page) => page.getByRole("textbox", { name: "Имя, телефон или email" });
export const door = (page: Page) => page.locator(".door");

export async function showCalls(page: Page): Promise<void> {
  // A rail on a wide screen, a bar at the bottom of a phone.
  await page.locator(".railItem:visible", { hasText: "Звонки" }).click();
  await button(page, /Создать конференцию/).waitFor();
}

export async function openPlanner(page: Page): Promise<void> {
  await showCalls(page);
  await button(page, /Создать конференцию/).click();
  await page.getByLabel("Название").waitFor();
}

/** A meeting of the upcoming list, by its title. */
export async function openMeeting(page: Page, title: string): Promise<void> {
  await showCalls(page);
  await button(page, title).first().click();
}
