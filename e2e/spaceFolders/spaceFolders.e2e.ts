import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { chatRow, field, fieldText } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";
import { button, create, item, railFolder, showRetailFolder } from "./folderPages.ts";

test("a folder whose answer is lost is made once, gets a group, reaches a colleague and is deleted", async ({
  openPerson,
  server,
}) => {
  const [{ page }, { page: anna }] = await Promise.all([openPerson(PEOPLE.pavel), openPerson(PEOPLE.anna)]);
  await showRetailFolder(page);
  await create(page, "Папка в пространстве Северный банк");
  const title = page.getByLabel("Название");
  await title.fill("Розница");
  await title.press("Enter");
  await page.getByText("Папка с таким названием уже есть").waitFor();
  await title.fill("Кредиты");
  const lost = server.faults.drop("POST /v1/spaces/:id/folders", { lose: "answer" });
  await title.press("Enter");
  await page.getByText("Результат создания ещё не подтверждён.").waitFor();
  expect(await title.isEditable()).toBe(false);
  lost.remove();
  await title.press("Enter");
  await page.getByRole("heading", { name: "Северный банк: Кредиты" }).waitFor();
  expect(await railFolder(page, "Кредиты").count()).toBe(1);

  await create(page, "Группа в папке Кредиты");
  await page.getByRole("button", { name: /^Публичная/ }).click();
  await page.getByLabel("Название группы").fill("Ипотека");
  await page.getByLabel("Название группы").press("Enter");
  await chatRow(page, "Ипотека").waitFor();

  await railFolder(anna, "Кредиты").click();
  await chatRow(anna, "Ипотека").waitFor();
  await railFolder(anna, "Кредиты").click({ button: "right" });
  await item(anna, "Настройки папки").click();
  await anna.getByText("Управлять папкой могут её создатель").waitFor();
  expect(await anna.getByLabel("Название").isDisabled()).toBe(true);
  await button(anna, "Закрыть").click();

  await railFolder(page, "Кредиты").click({ button: "right" });
  await item(page, "Настройки папки").click();
  await button(page, "Удалить").click();
  await button(page, "Удалить папку").click();
  await anna.getByRole("heading", { name: "Северный банк", exact: true }).waitFor();
  await chatRow(anna, "Ипотека").waitFor();
});

test("an agent put into a folder opens a colleague's own chat, and is taken out after a question", async ({
  openPerson,
}) => {
  const [{ page }, { page: olga }] = await Promise.all([openPerson(PEOPLE.pavel), openPerson(PEOPLE.olga)]);
  await showRetailFolder(page);
  await create(page, "Добавить AI-агента");
  await page.getByRole("region", { name: "Добавить AI-агента" }).getByText(PEOPLE.vera.name).click();
  await button(page, "Добавить").click();

  await showRetailFolder(olga);
  await chatRow(olga, PEOPLE.vera.name).click();
  await olga.locator(".threadHeader").getByText(PEOPLE.vera.name).waitFor();
  await olga.locator(".composerRichInput:focus").waitFor();
  await olga.keyboard.insertText("Вопрос про карту");
  await fieldText(olga).toBe("Вопрос про карту");
  await olga.keyboard.press("Enter");
  await chatRow(olga, PEOPLE.vera.name).getByText("Вопрос про карту").waitFor();

  await chatRow(page, PEOPLE.vera.name).click();
  await button(page, "Действия чата").click();
  await item(page, "Убрать из папки пространства").click();
  await button(page, "Удалить").click();
  await field(page).waitFor({ state: "detached" });
  await chatRow(olga, PEOPLE.vera.name).waitFor({ state: "detached" });
  await field(olga).waitFor();
});

test("a direct chat goes into a space and its folder, and out again", async ({ openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  const row = chatRow(page, CHATS.pavelMarina.title).filter({
    has: page.locator(".chatRowHead", { hasText: CHATS.pavelMarina.title }),
  });
  await row.click({ button: "right" });
  await item(page, "Добавить в пространство…").click();
  await page.getByRole("list", { name: "Пространства" }).getByText("Северный банк").click();
  await field(page).waitFor();
  await button(page, "Действия чата").click();
  await item(page, "В папку").click();
  await item(page, "В папку «Северный банк / Розница»").click();
  await showRetailFolder(page);
  await row.click({ button: "right" });
  await item(page, "Убрать из пространства").click();
  await row.waitFor({ state: "detached" });
  await field(page).waitFor();
});
