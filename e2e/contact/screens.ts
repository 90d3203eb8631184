/*
 * Lists the detail screens of contacts and groups, each with the person who opens it and the steps
 * that lead there. Every path starts with showPageOf, and screens that differ only in chat and tab
 * are built by tabScreen.
 */
import { MEDIA_CHAT } from "../../platform/messenger/resources/attachments/sampleMedia.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { button, type MainScreen } from "../harness/screen.ts";
import { showPageOf, showTab } from "./contactPages.ts";

const { pavel, marina, sergey } = PEOPLE;

export const screens: readonly MainScreen[] = [
  {
    name: "contact-info",
    person: pavel,
    async reach(page) {
      await showPageOf(page, marina.name);
      await button(page, "О контакте").click();
      await button(page, "Редактировать").click();
    },
  },
  {
    name: "contact-gallery",
    person: pavel,
    // The timeline shows a month as "Дек" and names it in full.
    waivedRule: "label-content-name-mismatch",
    async reach(page) {
      await showPageOf(page, marina.name);
      // nth counts from zero, so this is the second month.
      await button(page, "Перейти к месяцу").nth(1).click();
    },
  },
  { name: "contact-empty", person: pavel, reach: (page) => showPageOf(page, PEOPLE.vera.name) },
  tabScreen("contact-groups", sergey.name, "Группы"),
  tabScreen("contact-links", marina.name, "Ссылки"),
  tabScreen("group-files", MEDIA_CHAT.title, "Файлы"),
];

/**
 * Stays a function declaration because the list above calls it while the module loads; a const
 * arrow function would not be initialised yet.
 */
function tabScreen(name: string, title: string, tab: string): MainScreen {
  return {
    name,
    person: pavel,
    async reach(page) {
      await showPageOf(page, title);
      await showTab(page, tab);
    },
  };
}
