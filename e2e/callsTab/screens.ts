import type { Page } from "playwright";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { button, type MainScreen } from "../harness/screen.ts";

const showCalls = (page: Page) => page.getByRole("tab", { name: "Звонки", exact: true }).click();

export const screens: readonly MainScreen[] = [
  {
    name: "upcoming",
    person: PEOPLE.pavel,
    async reach(page) {
      await showCalls(page);
      await page.locator(".meetingRow").first().waitFor();
    },
  },
  {
    name: "planned-meeting",
    person: PEOPLE.pavel,
    async reach(page) {
      await showCalls(page);
      await button(page, "Планёрка запуска").click();
      await page.locator(".meetingHero").waitFor();
    },
  },
  {
    name: "held-meeting",
    person: PEOPLE.pavel,
    async reach(page) {
      await showCalls(page);
      await page.getByRole("tab", { name: "История" }).click();
      await button(page, new RegExp(`^${CHATS.launch.title}`)).click();
      await page.locator(".attendance").waitFor();
    },
  },
];
