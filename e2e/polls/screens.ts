import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { button, type MainScreen } from "../harness/screen.ts";
import { openPollComposer, showPollChat, showPollsTab } from "./pollPage.ts";

// A result's button shows numbers, and is named after its option.
const waivedRule = "label-content-name-mismatch";

export const screens: readonly MainScreen[] = [
  {
    name: "poll-voters",
    person: PEOPLE.pavel,
    waivedRule,
    async reach(page) {
      await showPollChat(page);
      await button(page, /^Тюмень$/).click();
      await page.locator(".pollExplanation").waitFor();
      await button(page, "Участники: Отзывы клиентов").click();
      await page.locator(".pollVoters li").first().waitFor();
    },
  },
  {
    name: "poll-composer",
    person: PEOPLE.pavel,
    async reach(page) {
      await showPollChat(page);
      await openPollComposer(page);
      await page.keyboard.insertText("Сколько отделений участвует в пилоте?");
      await page.getByRole("radio", { name: "Тест" }).click();
      await page.getByLabel("Ответ 1", { exact: true }).fill("Четыре");
      await page.getByLabel("Правильный ответ 1").check();
      await button(page, "Создать тест").click();
    },
  },
  {
    name: "polls-tab",
    person: PEOPLE.pavel,
    waivedRule,
    async reach(page) {
      await showPollChat(page);
      await showPollsTab(page);
      await button(page, "Перейти к сообщению").last().focus();
    },
  },
];
