import type { Page } from "playwright";
import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { chatRow, field, fieldText, openChat } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";

const item = (page: Page, name: string) => page.getByRole("menuitem", { name });
const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const railPlace = (page: Page, title: string) => page.locator(".railSpaces").getByTitle(title, { exact: true });
const railTitles = (page: Page) => expect.poll(() => page.locator(".railSpaces .railCaption").allTextContents());
const SPACE_PLACES = ["Северный банк", "Розница", "Поддержка", "Эквайринг", "Обработанные"];
const rowTitles = (page: Page) => expect.poll(() => page.locator(".chatRowHead strong").allTextContents());

test("a direct chat is pinned and muted from its row, cleared and deleted from its header", async ({ openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  const row = chatRow(page, PEOPLE.sergey.name);
  await row.click({ button: "right" });
  await item(page, "Закрепить").press("ArrowRight");
  await item(page, "Закрепить для меня").press("Enter");
  await page.locator('[aria-posinset="1"]').getByText(PEOPLE.sergey.name).waitFor();
  await row.click({ button: "right" });
  await item(page, "Отключить уведомления").click();
  await row.getByLabel("Чат без уведомлений").waitFor();

  // Beside a folder without this chat, its pin is still that among all chats.
  await openChat(page, PEOPLE.sergey.name);
  await page.locator(".railItem", { hasText: "Розница" }).click();
  await button(page, "Действия чата").click();
  await item(page, "Закрепить").press("ArrowRight");
  await item(page, "Открепить для меня").press("Enter");
  await page.locator(".railItem", { hasText: "Чаты" }).click();

  await openChat(page, PEOPLE.sergey.name);
  await button(page, "Действия чата").click();
  await item(page, "Очистить чат").click();
  await button(page, "Очистить").click();
  await page.getByText("История чата очищена только для вас.").waitFor();
  expect(await page.locator("[data-message-id]").count()).toBe(0);

  await field(page).fill("Недописано");
  await button(page, "Действия чата").click();
  await item(page, "Удалить…").hover();
  await item(page, "Удалить чат у меня…").click();
  await button(page, "Удалить").click();
  await row.waitFor({ state: "detached" });
  await page.getByRole("alertdialog").waitFor({ state: "detached" });
});

test("a folder is made from a chat, renamed, dragged to a place that it keeps, and deleted", async ({ openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await chatRow(page, CHATS.news.title).click({ button: "right" });
  await item(page, "В папку").click();
  await item(page, "Новая папка…").click();
  const title = page.getByRole("dialog", { name: "Создать папку" }).getByLabel("Название");
  await title.fill("Срочное");
  await title.press("Enter");
  await page.getByText("Папка с таким названием уже есть").waitFor();
  expect(await title.inputValue()).toBe("Срочное");
  await title.fill("Почитать");
  await title.press("Enter");
  await rowTitles(page).toEqual([CHATS.news.title]);

  await railPlace(page, "Почитать").click({ button: "right" });
  await item(page, "Настройки папки").click();
  await page.getByLabel("Название").fill("Вечером");
  await button(page, "Сохранить").click();

  await railPlace(page, "Вечером").hover();
  await page.mouse.down();
  // The drag begins before the rail scrolls to its top.
  await railPlace(page, "Вечером").hover({ position: { x: 12, y: 12 } });
  await expect
    .poll(async () => {
      await railPlace(page, "Северный банк").hover({ position: { x: 20 + Math.random() * 20, y: 4 } });
      return page.locator(".railFilterDropBefore").count();
    })
    .toBe(1);
  await page.mouse.up();
  await railTitles(page).toEqual(["Вечером", ...SPACE_PLACES, "Срочное", "Запуск"]);
  await railPlace(page, "Вечером").click({ button: "right" });
  await item(page, "Переместить ниже").press("Enter");
  expect(await page.evaluate(() => document.activeElement?.getAttribute("title"))).toBe("Вечером");
  const movedByKey = SPACE_PLACES.toSpliced(1, 0, "Вечером");
  await railTitles(page).toEqual([...movedByKey, "Срочное", "Запуск"]);
  await page.reload();
  await railTitles(page).toEqual([...movedByKey, "Срочное", "Запуск"]);

  await railPlace(page, "Вечером").click({ button: "right" });
  await item(page, "Удалить папку").click();
  await button(page, "Удалить папку").click();
  await railTitles(page).toEqual([...SPACE_PLACES, "Срочное", "Запуск"]);
  // As at a browser zoom of 150 %.
  await page.setViewportSize({ width: 853, height: 533 });
  await railPlace(page, "Северный банк").click({ trial: true });
});

test("the search finds a colleague by number, to write to at once, and a message without leaving the folder", async ({
  server,
  openPerson,
}) => {
  server.post(PEOPLE.marina.id, CHATS.launch.id, "Смета на трубопровод");
  const { page } = await openPerson(PEOPLE.pavel);
  await railPlace(page, "Срочное").click();
  const search = page.getByRole("searchbox", { name: "Поиск по чатам" });
  await search.fill("8 999 000-01-44");
  await page.getByRole("region", { name: "Контакты и чаты" }).getByText(PEOPLE.viktor.name).waitFor();
  // What a screen reader says while the keys move through the results.
  const said = search.evaluate((field) => field.ariaActiveDescendantElement?.textContent);
  expect(await said).toContain(PEOPLE.viktor.name);
  await search.press("Enter");
  await page.locator(".threadHeader").getByText(PEOPLE.viktor.name).waitFor();
  await page.locator(".composerRichInput:focus").waitFor();
  await page.keyboard.type("Добрый день");
  await fieldText(page).toBe("Добрый день");
  expect(await search.inputValue()).toBe("8 999 000-01-44");

  await search.fill("трубопровод");
  await page.getByRole("region", { name: "Сообщения" }).getByText(PEOPLE.marina.name).click();
  await page.locator("[data-message-id]").getByText("Смета на трубопровод").waitFor();
  expect(await railPlace(page, "Срочное").getAttribute("aria-current")).toBe("true");
});

test("a phone reaches folders through the picker, which the back gesture closes", async ({ openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel, { viewport: { width: 390, height: 844 } });
  const picker = page.getByRole("dialog", { name: "Пространства и папки" });
  const shortcuts = () =>
    expect.poll(async () => (await page.locator(".phoneChips [role=tab]").allTextContents()).slice(5));
  await button(page, "Все пространства и папки").click();
  await button(page, "Закрепить Запуск").click();
  await page.goBack();
  await picker.waitFor({ state: "detached" });
  // The closing dialog takes its own step of the history back, which would abort a reload.
  await expect.poll(() => page.evaluate(() => history.state?.dialogEntryId)).toBeUndefined();
  await page.reload();
  await shortcuts().toEqual(["Запуск", "Северный банк", "Розница"]);

  await button(page, "Все пространства и папки").click();
  await picker.getByRole("searchbox").fill("chjx");
  await button(page, "Выбрать Срочное").click();
  await shortcuts().toEqual(["Срочное", "Запуск", "Северный банк"]);
  await rowTitles(page).toHaveLength(2);
  await expect.poll(() => page.evaluate(() => history.state?.dialogEntryId)).toBeUndefined();
});
