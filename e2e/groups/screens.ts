import type { Page } from "playwright";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { button, row, type MainScreen } from "../harness/screen.ts";
import { chooseSpace, create, menuItem, showGroupPage } from "./groupPages.ts";

const { pavel, marina, olga, timur } = PEOPLE;

export const screens: readonly MainScreen[] = [
  { name: "group", person: pavel, reach: (page) => showGroupPage(page, CHATS.launch.title) },
  {
    name: "group-edit",
    person: pavel,
    async reach(page) {
      await showGroupPage(page, CHATS.launch.title);
      await button(page, "Действия группы").click();
      await menuItem(page, "Передать владение").click();
      await button(page, "Редактировать").click();
    },
  },
  { name: "group-as-member", person: pavel, reach: (page) => showGroupPage(page, CHATS.committee.title) },
  {
    name: "new-chat",
    person: pavel,
    async reach(page) {
      await create(page, "Новый чат");
      await button(page, /Открыть диалог/)
        .first()
        .waitFor();
    },
  },
  {
    name: "new-group-numbers",
    person: pavel,
    async reach(page) {
      await create(page, "Группа");
      await button(page, "По номерам").click();
      await page.getByRole("textbox", { name: "Контакты" }).fill(`${olga.phone}\n12-34\n${timur.phone}`);
      await button(page, "Найти совпадения").click();
      await button(page, "В список").first().click();
    },
  },
  { name: "new-group-type", person: pavel, reach: startInSpace },
  { name: "new-group-members", person: pavel, reach: pickInSpace },
  {
    name: "new-group-setup",
    person: pavel,
    async reach(page) {
      await pickInSpace(page);
      await button(page, "Далее").click();
      await page.getByLabel("Название группы").fill("Выдача карт");
    },
  },
  {
    name: "channel-settings",
    person: marina,
    async reach(page) {
      await row(page, CHATS.news.title).click({ button: "right" });
      await menuItem(page, "Публикации и комментарии").click();
      await button(page, "Сохранить настройки канала").waitFor();
    },
  },
];

async function startInSpace(page: Page): Promise<void> {
  await chooseSpace(page);
  await create(page, /^Группа в пространстве/);
  await button(page, /^Стандартная/).waitFor();
}

async function pickInSpace(page: Page): Promise<void> {
  await startInSpace(page);
  await button(page, /^Стандартная/).click();
  const people = page.getByRole("list", { name: "Участники пространства" });
  for (const { name } of [PEOPLE.anna, marina]) await people.getByRole("button", { name }).click();
}
