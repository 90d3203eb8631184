/*
 * Lists the contact centre screens and how pavel reaches each of them. All begin with
 * showContactCentre, and the others go on from there to a row's form, the dashboard or the
 * embedding page. Those that load or unfold something more end by waiting for it or opening it.
 */
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import type { MainScreen } from "../harness/screen.ts";
import { chooseFromMenu } from "../spaces/spacePages.ts";
import { button, editRow, showContactCentre } from "./centrePages.ts";

const { pavel } = PEOPLE;

export const screens: readonly MainScreen[] = [
  { name: "contact-centre", person: pavel, reach: showContactCentre },
  {
    name: "contact-centre-queue",
    person: pavel,
    async reach(page) {
      await showContactCentre(page);
      await editRow(page, "Действия очереди Поддержка");
    },
  },
  {
    name: "contact-centre-web-chat",
    person: pavel,
    async reach(page) {
      await showContactCentre(page);
      await editRow(page, "Действия подключения Сайт банка");
      // The section is opened by a click, so that its contents belong to the screen.
      await page.getByText("Авторизация пользователя в чате").click();
    },
  },
  {
    name: "contact-centre-dashboard",
    person: pavel,
    async reach(page) {
      await showContactCentre(page);
      await button(page, "Открыть дашборд").click();
      await page.getByRole("tab", { name: "30 дней" }).click();
      // The tab changes the period, so the chart is awaited after that click and not before.
      await page.getByRole("img", { name: "Новые и решенные обращения" }).waitFor();
    },
  },
  {
    name: "contact-centre-embedding",
    person: pavel,
    async reach(page) {
      await showContactCentre(page);
      await chooseFromMenu(page, "Дополнительные действия", "Встраивание (Embed)");
      await page.getByText("Портал сотрудника").waitFor();
    },
  },
];
