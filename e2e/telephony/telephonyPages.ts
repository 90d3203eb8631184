import type { Page } from "playwright";
import { chooseSpace } from "../groups/groupPages.ts";
import { chooseFromMenu } from "../spaces/spacePages.ts";

export const section = (page: Page, name: string) => page.getByRole("form", { name, exact: true });
export const entries = (page: Page, name: string) =>
  page.getByRole("list", { name, exact: true }).getByRole("listitem");

export async function showTelephony(page: Page): Promise<void> {
  await chooseSpace(page);
  await page.locator(".sidebarPlace").click();
  await chooseFromMenu(page, "Дополнительные действия", "Настройки телефонии (SIP)");
  await entries(page, "SIP-аккаунты").first().waitFor();
}
