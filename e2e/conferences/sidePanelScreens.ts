/*
 * Describes the side panel of a meeting as a list of screens, each with a name and the steps that
 * reach it. All entries share one person and one preparation, and every path runs through
 * openPeople, which joins from the alert and opens the participants before going further.
 */
import type { Page } from "playwright";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { button, type MainScreen } from "../harness/screen.ts";
import { holdMeeting, pressInCall } from "./meetingPage.ts";

const { pavel } = PEOPLE;

async function openPeople(page: Page) {
  await page.getByRole("alert").getByRole("button", { name: "Войти" }).click();
  await pressInCall(page, /^Участники/);
  // Waits for a row and not just for the list, so that no later step starts on an empty panel.
  await page.getByRole("list", { name: "Подключены" }).getByRole("listitem").first().waitFor();
}

async function openTab(page: Page, name: string) {
  await openPeople(page);
  await page.getByRole("tab", { name, exact: true }).click();
}

const shared = {
  person: pavel,
  prepare: holdMeeting,
  // The button under "Камера" is named after what it does to the video.
  waivedRule: "label-content-name-mismatch",
};

export const sidePanelScreens: readonly MainScreen[] = [
  { ...shared, name: "conference-people", reach: openPeople },
  {
    ...shared,
    name: "conference-invite",
    async reach(page) {
      await openPeople(page);
      // Playwright refuses to click when several buttons match, so one is picked explicitly.
      await button(page, "Пригласить участника").last().click();
      await button(page, "Добавить и позвонить").first().waitFor();
    },
  },
  {
    ...shared,
    name: "conference-chat",
    async reach(page) {
      await openTab(page, "Чат");
      await page.locator("[data-message-id]").last().waitFor();
    },
  },
  { ...shared, name: "conference-moderation", reach: (page) => openTab(page, "Модерация") },
];
