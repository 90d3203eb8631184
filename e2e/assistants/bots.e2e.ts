import type { Page } from "playwright";
import { expect } from "vitest";
import type { ConversationSummary } from "../../client/records/conversation.ts";
import { BOT_CHAT, OFFICE_BOT } from "../../platform/messenger/resources/bots/sampleBot.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { bubbles, field, fieldText, openChat, write } from "../harness/chatPage.ts";
import { test as flowTest } from "../harness/fixtures.ts";
import { button } from "../harness/screen.ts";
import { findChat } from "./findChat.ts";

const { pavel } = PEOPLE;
const keyboard = (page: Page) => page.getByRole("region", { name: "Клавиатура бота" });
const key = (page: Page, name: string) => keyboard(page).getByRole("button", { name });
const placeholder = (page: Page) => expect.poll(() => field(page).getAttribute("aria-placeholder"));

const test = flowTest.extend({ serverOptions: { answers: true, answerPace: 0.1 } });

test("buttons under a message book a room, and a command shows the booking", async ({ server, openPerson }) => {
  const { page } = await openPerson(pavel);
  await findChat(page, BOT_CHAT.title);
  await openChat(page, BOT_CHAT.title);
  server.faults.refuse("POST /v1/telegram/callback", { times: 1 });
  await button(page, "Байкал").click();
  await page.getByText("Не удалось выполнить команду").waitFor();
  await button(page, "Байкал").click();
  const hour = (name: string) => page.locator(".botKey", { hasText: name });
  await hour("11:00").click();
  await page.getByRole("alertdialog").getByRole("button").click();
  await hour("14:00").click();
  await bubbles(page, "Забронировано: Байкал, 14:00").getByText("Готово").waitFor();

  await field(page).click();
  await page.keyboard.type("/");
  await page.getByRole("option").nth(5).waitFor();
  await page.keyboard.type("my_");
  await page.keyboard.press("Enter");
  await fieldText(page).toBe("/my_rooms");
  await page.getByRole("listbox").waitFor({ state: "detached" });
  await page.keyboard.press("Enter");
  await bubbles(page, "Ваши брони").getByText("Байкал, 14:00").waitFor();
});

test("a key sends once however it fails, a question takes the composer once, and choices outlive a reload", async ({
  server,
  openPerson,
}) => {
  const { page } = await openPerson(pavel);
  await findChat(page, BOT_CHAT.title);
  await openChat(page, BOT_CHAT.title);
  await placeholder(page).toBe("Выберите действие");
  server.faults.refuse(`POST /v1/conversations/${BOT_CHAT.id}/messages`, { times: 1 });
  await key(page, "Пропуск для гостя").click();
  await page.getByText("Не удалось отправить ответ").waitFor();
  await key(page, "Пропуск для гостя").click();
  await placeholder(page).toBe("Фамилия и имя гостя");
  const ids = server
    .requests(`POST /v1/conversations/${BOT_CHAT.id}/messages`)
    .map(({ body }) => body.client_request_id);
  expect(ids).toEqual([ids[0], ids[0]]);

  await page.keyboard.press("Escape");
  await key(page, "Скрыть клавиатуру бота").click();
  await page.reload();
  await findChat(page, BOT_CHAT.title);
  await openChat(page, BOT_CHAT.title);
  await key(page, "Показать клавиатуру бота").waitFor();
  await placeholder(page).toBe("Напишите сообщение");

  await write(page, "Иванов Пётр");
  await key(page, "Завтра").click();
  await bubbles(page, "Пропуск на завтра заказан: Иванов Пётр").waitFor();
  await key(page, "Мои брони").waitFor();
});

test("in a group commands name their bot, and a key answers the bot's message", async ({ server, openPerson }) => {
  const { id } = await server.request<ConversationSummary>(pavel.id, "POST /v1/conversations/group", {
    title: "Пятый этаж",
    member_ids: [OFFICE_BOT.id],
  });
  server.post(pavel.id, id, "Добавил бота");
  const { page } = await openPerson(pavel);
  await openChat(page, "Пятый этаж");
  await page.keyboard.type("/st");
  await page.getByRole("option", { name: `/start@${OFFICE_BOT.username}` }).click();
  await page.keyboard.press("Enter");
  await key(page, "Мои брони").click();
  await bubbles(page, "Броней пока нет").waitFor();
});
