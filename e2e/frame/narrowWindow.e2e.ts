import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { named, photo, pick, textFile } from "../attaching/attachingPage.ts";
import { showGroupPage } from "../groups/groupPages.ts";
import { chatRow, openChat } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";
import { chooseFor } from "../sending/actions.ts";

const PHONE = { viewport: { width: 390, height: 844 } };

test("in a narrow window one writes at once, and only a touched phone waits for a tap", async ({
  openPerson,
  server,
}) => {
  const { page } = await openPerson(PEOPLE.pavel, PHONE);
  const historyLength = () => page.evaluate(() => history.length);
  const before = await historyLength();
  await chatRow(page, CHATS.launch.title).click();
  await page.locator(".composerRichInput:focus").waitFor();
  // A site that shows this page in a frame shares its history.
  expect(await historyLength()).toBe(before);
  await page.keyboard.type("Смета");
  await pick(page, "Файл", [textFile("Смета.txt")]);
  await page.locator(".composer").getByText("Смета.txt").waitFor();
  await page.keyboard.press("Enter");
  await expect
    .poll(() => server.messages(CHATS.launch.id).at(-1))
    .toMatchObject({ body: "Смета", attachments: [{ name: "Смета.txt" }] });
  await page.locator(".threadBody").focus();
  await chooseFor(page, "Смета", "Ответить");
  await page.locator(".composerRichInput:focus").waitFor();

  const { page: phone } = await openPerson(PEOPLE.marina, { ...PHONE, hasTouch: true, isMobile: true });
  await chatRow(phone, CHATS.launch.title).tap();
  await phone.locator("[data-message-id]").last().waitFor();
  expect(await phone.locator(".composerRichInput:focus").count()).toBe(0);

  // An emoji calls up no keyboard, and the picker does not cover what was chosen.
  await named(phone, "Эмодзи и стикеры").tap();
  await named(phone, "Выбрать 😍").first().tap();
  expect(await phone.locator(".composerRichInput:focus").count()).toBe(0);
  await phone.locator(".composerRichInput", { hasText: "😍" }).tap();
});

test("at a zoom of 200 % the focus stays in sight", async ({ openPerson, server }) => {
  const { id, title } = CHATS.launch;
  for (const body of ["Планёрка", "Отчёт", "Итоги"]) {
    const send_at = new Date(Date.now() + 3_600_000).toISOString();
    const message = { body, frequency: "once", send_at };
    await server.request(PEOPLE.pavel.id, `POST /v1/conversations/${id}/scheduled-messages`, message);
  }
  const { page } = await openPerson(PEOPLE.pavel, { viewport: { width: 720, height: 450 } });
  await page.getByRole("searchbox", { name: "Поиск по чатам" }).fill(title);
  await page.getByRole("region", { name: "Контакты и чаты" }).getByRole("button").first().click();
  await named(page, "Запланированные сообщения").click();
  await page.locator(".scheduleQueue li").last().waitFor();
  const { y = Infinity } = (await page.locator("input:focus").boundingBox()) ?? {};
  expect(y).toBeLessThan(400);

  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: /^Назад/ }).click();
  await page.locator("input[type=search]:focus").waitFor();
});

test("a photo stays open when the phone is turned upright", async ({ openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel, { viewport: { width: 844, height: 390 } });
  await openChat(page, CHATS.launch.title);
  await pick(page, "Изображение", [photo("Рассвет.jpg")]);
  await named(page, "Рисовать").click();
  await page.setViewportSize(PHONE.viewport);
  await page.locator(".alphaShell-phone").waitFor();
  expect(await named(page, "Применить").count()).toBe(1);
});

test("what one edits on a page stays when the window takes half of the screen", async ({ openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel, { viewport: { width: 1366, height: 768 } });
  await showGroupPage(page, CHATS.launch.title);
  await named(page, "Редактировать").click();
  await page.getByLabel("Название группы").fill("Выдача карт");
  await page.setViewportSize({ width: 683, height: 700 });
  await page.locator(".alphaShell-phone").waitFor();
  expect(await page.getByLabel("Название группы").inputValue()).toBe("Выдача карт");
  await named(page, "Назад к чату").click();
  await page.locator("[data-message-id]").last().waitFor();
});
