import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../platform/messenger/sample/groupScripts.ts";
import { menuItem } from "../groups/groupPages.ts";
import { test } from "../harness/fixtures.ts";
import { button, row } from "../harness/screen.ts";
import { chooseFromMenu, showSpacePage, spacePage, spaceTab } from "./spacePages.ts";

const { pavel, marina, olga, viktor, timur } = PEOPLE;
const PIXEL = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

test("a space is founded, gets a person, a group, a photo and a new title, and is deleted", async ({
  openPerson,
  server,
}) => {
  const { page } = await openPerson(pavel);
  const space = spacePage(page);
  await chooseFromMenu(page, "Создать пространство или папку", "Новое пространство");
  await page.getByLabel("Название").fill("Маркетинг");
  await page.keyboard.press("Enter");
  await space.getByText("1 участник · Владелец").waitFor();

  await button(page, "Добавить").click();
  await button(page, "По номерам").click();
  await page.getByRole("textbox", { name: "Контакты" }).fill(viktor.phone);
  await button(page, "Найти совпадения").click();
  await button(page, "В список").click();
  await button(page, "К списку участников").click();
  await button(page, "Добавить выбранных").click();
  await chooseFromMenu(page, `Действия участника ${viktor.name}`, "Назначить админом");
  await space.getByText("Администратор").waitFor();
  expect(await page.locator(":focus").getAttribute("aria-label")).toBe(`Действия участника ${viktor.name}`);

  await spaceTab(page, "Группы").click();
  await button(page, "Создать группу").click();
  await button(page, "Назад").click();
  await space.getByText("В этом пространстве пока нет групп.").waitFor();
  await button(page, "Создать группу").click();
  await button(page, /Публичная/).click();
  await page.getByLabel("Название группы").fill("Кампании");
  await page.keyboard.press("Enter");
  await row(page, "Кампании").waitFor();
  await page.locator(".rail").getByText("Маркетинг").click({ button: "right" });
  await menuItem(page, "Настройки пространства").click();
  await spaceTab(page, "Группы 1").waitFor();

  await button(page, "Редактировать").click();
  await page
    .getByLabel("Фото пространства")
    .setInputFiles({ name: "a.png", mimeType: "image/png", buffer: Buffer.from(PIXEL, "base64") });
  await page.locator(".sidebarHeader img").waitFor();
  const title = page.getByLabel("Название пространства");
  await title.fill("Бренд");
  server.faults.refuse("PATCH /v1/spaces/:id", { status: 400, message: "Название занято.", times: 1 });
  await button(page, "Сохранить").click();
  await page.getByText("Название занято.").waitFor();
  await title.press("Enter");
  await page.locator(".rail").getByText("Бренд").waitFor();
  await space.getByRole("heading", { name: "Бренд" }).waitFor();

  await chooseFromMenu(page, "Дополнительные действия", "Удалить пространство");
  await page.keyboard.insertText("бренд");
  expect(await button(page, "Удалить пространство").isEnabled()).toBe(false);
  await page.getByLabel("Введите точное название пространства").fill(" Бренд ");
  await page.keyboard.press("Enter");
  await page.locator(".rail").getByText("Бренд").waitFor({ state: "detached" });
  expect(await row(page, "Кампании").count()).toBe(0);
});

test("an administrator runs a group she is not in, joins it, and finds the way back", async ({
  openPerson,
  server,
}) => {
  const { page } = await openPerson(marina);
  const menu = `Действия группы ${CHATS.duty.title}`;
  const duty = page.locator(".recordMain", { hasText: CHATS.duty.title });
  await showSpacePage(page);
  await page.getByLabel("Поиск участников пространства").fill("Сафин");
  server.faults.refuse("GET /v1/spaces/:id/groups", { status: 400, times: 1 });
  await spaceTab(page, "Группы").click();
  await button(page, "Повторить загрузку групп").click();
  await duty.waitFor();
  await spaceTab(page, "Участники").click();
  await expect.poll(() => spacePage(page).getByRole("listitem").count()).toBe(1);
  await spaceTab(page, "Группы").click();

  await chooseFromMenu(page, menu, "Админы группы");
  await page.getByLabel("Поиск участника", { exact: true }).fill(timur.name);
  await button(page, "Назначить админом").click();
  await button(page, "Снять админа").waitFor();
  await button(page, "Закрыть").click();
  await chooseFromMenu(page, menu, "Добавить участников");
  await page.getByRole("list", { name: "Участники пространства" }).getByText(olga.name).click();
  await button(page, "Добавить выбранных").click();
  await duty.getByText("7 участников").waitFor();

  await chooseFromMenu(page, menu, "Присоединиться к чату");
  await row(page, CHATS.duty.title).waitFor();
  await duty.click();
  await button(page, "К настройкам пространства").click();
  await duty.waitFor();

  await chooseFromMenu(page, "Дополнительные действия", "Покинуть пространство");
  await page.locator(".rail").getByText("Северный банк").waitFor({ state: "detached" });
});

test("a chat of a suspended space leads to its page, where a plain member changes nothing", async ({
  openPerson,
  server,
}) => {
  server.suspendSpace(BANK_SPACE_ID);
  const { page } = await openPerson(olga);
  await page.locator(".railSpace-suspended").waitFor();
  await row(page, CHATS.launch.title).click();
  await spacePage(page).getByText("Пространство приостановлено").waitFor();
  await spaceTab(page, "Участники").click();
  await spacePage(page).getByText(pavel.name).waitFor();
  expect(await button(page, /^(Редактировать|Добавить|Действия участника .*)$/).count()).toBe(0);
});
