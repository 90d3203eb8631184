import type { Page } from "playwright";
import { describe, expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { generatedChat } from "../../platform/messenger/sample/generated.ts";
import { test } from "../harness/fixtures.ts";
import { button, row } from "../harness/screen.ts";
import { create, menuItem, showGroupPage } from "./groupPages.ts";

const { pavel, marina, olga, timur, viktor, anna } = PEOPLE;
const PIXEL = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

const header = (page: Page) => page.locator(".threadHeader");
const member = (page: Page, name: string) => page.locator(".memberRow", { hasText: name });

test("a chat is started by name, and by number after a wrong one", async ({ openPerson }) => {
  const { page } = await openPerson(pavel);
  const overlay = page.getByRole("dialog", { name: "Контакты" });
  await create(page, "Новый чат");
  await overlay.getByLabel("Поиск пользователей Велмо").fill("Громов");
  await overlay.getByRole("button", { name: viktor.name }).click();
  await header(page).getByText(viktor.name).waitFor();

  await create(page, "Новый чат");
  await button(page, "Добавить по номеру").click();
  await page.keyboard.insertText("8 999");
  await page.keyboard.press("Enter");
  await overlay.getByText("Не удалось распознать: 8 999").waitFor();
  await overlay.getByText("Совпадений: 0").waitFor();
  await page.keyboard.insertText(" 000-01-49");
  await page.keyboard.press("Enter");
  await button(page, "Открыть диалог").click();
  await header(page).getByText(olga.name).waitFor();
});

test("a group is made of a found person and a list of numbers, with a photo, and deleted", async ({ openPerson }) => {
  const { page } = await openPerson(pavel);
  await create(page, "Группа");
  const people = page.getByRole("region", { name: "Участники", exact: true });
  await page.getByRole("searchbox", { name: "Поиск участников" }).fill("Громов");
  await people.getByText(viktor.name).click();
  await page.keyboard.type(anna.name);
  await people.getByText(anna.name).waitFor();
  await page.keyboard.press("Enter");
  await button(page, "По номерам").click();
  await page.getByRole("textbox", { name: "Контакты" }).fill(`бухгалтерия\n${timur.phone}`);
  await button(page, "Найти совпадения").click();
  await page.getByText("Не удалось распознать: бухгалтерия").waitFor();
  await button(page, "В список").click();
  await button(page, "К списку участников").click();
  await button(page, "Далее").click();

  await page.getByText("В группе будет 4 человека вместе с вами.").waitFor();
  const photo = { name: "photo.png", mimeType: "image/png", buffer: Buffer.from(PIXEL, "base64") };
  await page.getByLabel("Фото группы").setInputFiles(photo);
  await page.locator(".photoPicker img").waitFor();
  await page.getByLabel("Название группы").fill("Выдача карт");

  await page.getByLabel("Название группы").press("Enter");
  await header(page).getByText("4 участника").waitFor();
  await header(page).locator("img").waitFor();

  await button(page, "Открыть данные: Выдача карт").click();
  await button(page, "Действия группы").click();
  await menuItem(page, "Удалить группу для всех").click();
  await button(page, "Продолжить").click();
  await button(page, "Удалить группу для всех").click();
  await row(page, "Выдача карт").waitFor({ state: "detached" });
  await page.getByRole("alertdialog").waitFor({ state: "detached" });
});

test("an owner looks after a group, hands it over and leaves", async ({ server, openPerson }) => {
  const { id } = server.createGroup({ title: "Кассиры", memberIds: [pavel.id, marina.id, timur.id], history: 2 });
  const { page } = await openPerson(pavel);
  await showGroupPage(page, "Кассиры");

  await button(page, "Добавить участника").click();
  await page.getByRole("searchbox", { name: "Поиск участников" }).fill(olga.phone);
  await page.getByRole("region", { name: "Участники", exact: true }).getByText(olga.name).click();
  await button(page, "Добавить выбранных").click();
  await button(page, `Действия участника ${olga.name}`).click();
  await menuItem(page, "Назначить админом").click();
  await member(page, olga.name).getByText("Администратор").waitFor();
  await button(page, `Действия участника ${timur.name}`).click();
  await menuItem(page, "Удалить").click();
  await page.getByText("Группа · 3 участника").waitFor();

  await member(page, marina.name).click();
  await button(page, "К настройкам группы").click();
  await button(page, "Действия группы").click();
  await menuItem(page, "Передать владение").click();
  await page.getByRole("heading", { name: "Передать владение" }).click();
  await page.keyboard.press("Escape");
  await button(page, "Не передавать").waitFor({ state: "detached" });
  await button(page, "Действия группы").click();
  await menuItem(page, "Передать владение").click();
  await page.getByRole("list", { name: "Новый владелец группы" }).getByText(marina.phone.slice(-4)).click();
  await page.getByText("Вы · Администратор").waitFor();

  await button(page, "Редактировать").click();
  const title = page.getByLabel("Название группы");
  await title.fill("Старшие кассиры");
  await server.request(marina.id, `PATCH /v1/conversations/${id}/members/${pavel.id}`, { role: "member" });
  await button(page, "Добавить участника").waitFor({ state: "detached" });
  await title.press("Enter");
  await page.getByText("Это могут только администраторы.").waitFor();
  expect(await title.inputValue()).toBe("Старшие кассиры");

  await button(page, "Покинуть группу").click();
  await page.getByRole("alertdialog").getByRole("button", { name: "Покинуть группу" }).click();
  await row(page, "Кассиры").waitFor({ state: "detached" });
});

test("a group becomes a channel, whose settings are then changed", async ({ server, openPerson }) => {
  const { page } = await openPerson(pavel);
  const { id, title } = CHATS.launch;
  await showGroupPage(page, title);
  await button(page, "Действия группы").click();
  await menuItem(page, "Преобразовать в канал").click();
  await button(page, "Преобразовать в канал").click();
  await page.getByRole("region", { name: "Данные канала" }).waitFor();

  await row(page, title).click({ button: "right" });
  await menuItem(page, "Публикации и комментарии").click();
  const comments = page.getByRole("checkbox", { name: "Разрешить комментарии" });
  await comments.uncheck();
  await button(page, "Сохранить настройки канала").click();
  await page.getByText("Настройки сохранены").waitFor();
  const author = page.getByLabel("Автор новых публикаций");
  await author.selectOption("Канал");
  await server.request(marina.id, `PATCH /v1/conversations/${id}/channel`, { revision: 2, comments_enabled: true });
  await expect.poll(() => comments.isChecked()).toBe(true);
  expect(await author.inputValue(), "the form starts over").toBe("sender");
});

describe("with a crowd", () => {
  test.override({ serverOptions: { generated: { chats: 3, histories: [2], crowds: [600] } } });

  test("the page scrolls to its last member under a compact header", async ({ openPerson }) => {
    const { page } = await openPerson(pavel);
    const { title } = generatedChat(0);
    await showGroupPage(page, title);
    await page.locator(".detailsPaneBody").evaluate((body) => body.scrollTo({ top: body.scrollHeight }));
    await page.locator('[aria-posinset="600"]').getByText("Фёдор").waitFor();
    expect(await page.locator(".memberRow").count()).toBeLessThan(40);

    await button(page, `Полная информация: ${title}`).click();
    await page.locator(".placeHero h2:focus").waitFor();
    await page.getByRole("searchbox", { name: "Найти участника" }).fill("ларина");
    await expect.poll(() => page.locator(".memberRow strong").allInnerTexts()).toEqual([marina.name]);
  });
});
