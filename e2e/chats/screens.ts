import type { Page } from "playwright";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { button, row, showChat, type MainScreen } from "../harness/screen.ts";

const item = (page: Page, name: string) => page.getByRole("menuitem", { name });

export const screens: readonly MainScreen[] = [
  { name: "chat-list", person: PEOPLE.pavel, reach: (page) => row(page, CHATS.launch.title).waitFor() },
  {
    name: "search",
    person: PEOPLE.pavel,
    async reach(page) {
      await row(page, CHATS.launch.title).waitFor();
      await page.getByRole("searchbox").fill("ан");
      await page.getByRole("region", { name: "Сообщения" }).getByRole("button").first().waitFor();
    },
  },
  {
    name: "chat-menu",
    person: PEOPLE.pavel,
    async reach(page) {
      await row(page, CHATS.pavelMarina.title).click({ button: "right" });
      await item(page, "В папку").click();
      await item(page, "Новая папка…").waitFor();
    },
  },
  {
    name: "chat-delete",
    person: PEOPLE.pavel,
    async reach(page) {
      await showChat(page, CHATS.pavelMarina.title);
      await button(page, "Действия чата").click();
      await item(page, "Удалить…").click();
      await item(page, "Удалить чат у меня…").click();
      await page.getByRole("alertdialog").waitFor();
    },
  },
  {
    name: "folders",
    person: PEOPLE.pavel,
    async reach(page) {
      const picker = button(page, "Все пространства и папки");
      await picker.or(button(page, "Создать пространство или папку")).click();
      await button(page, "Выбрать Срочное").or(item(page, "Новая папка")).waitFor();
    },
  },
  {
    name: "contact",
    person: PEOPLE.pavel,
    // The timeline shows a month as "Дек" and names it in full.
    waivedRule: "label-content-name-mismatch",
    reach: showContact,
  },
  {
    name: "report",
    person: PEOPLE.pavel,
    async reach(page) {
      await showContact(page);
      await button(page, "Другие действия с контактом").click();
      await page.getByRole("menuitem", { name: "Пожаловаться" }).click();
      await button(page, "Отправить жалобу").waitFor();
    },
  },
];

async function showContact(page: Page): Promise<void> {
  await showChat(page, CHATS.pavelMarina.title);
  await button(page, `Открыть данные: ${PEOPLE.marina.name}`).click();
  await page.getByRole("tabpanel", { name: "Медиа" }).getByRole("button").first().waitFor();
}
