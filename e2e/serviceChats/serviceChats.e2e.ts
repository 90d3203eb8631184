import { expect } from "vitest";
import { QUEUES } from "../../platform/messenger/resources/clientService/sampleQueues.ts";
import {
  PRINTER,
  PRINT_SHOP_LINES,
  PRINT_SHOP,
} from "../../platform/messenger/resources/serviceRequests/sampleVisitedSpace.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../platform/messenger/sample/groupScripts.ts";
import { bubbles } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";
import { button, row } from "../harness/screen.ts";
import { servicePanel, showProfile } from "./servicePages.ts";

const { pavel } = PEOPLE;

test("a guest writes without an account; an operator takes the request, answers, moves it and finishes it", async ({
  openPerson,
  server,
}) => {
  const { page } = await openPerson(pavel);
  const guest = await openPerson(null, { path: `/public/spaces/${BANK_SPACE_ID}` });
  await guest.page.getByLabel("Ваше имя").fill("Зоя <i>Ким</i>");
  const message = guest.page.getByLabel("Сообщение");
  await message.fill("Терминал не видит карту");
  await button(guest.page, /^Бизнесу/).click();
  await guest.page.reload();
  await guest.page.getByRole("button", { name: /^Бизнесу/, pressed: true }).waitFor();
  await button(guest.page, /^Поддержка/).click();
  server.faults.refuse("POST /v1/public/spaces/:id/queues/:queue/guest-messages", { status: 500, times: 1 });
  await button(guest.page, "Отправить").click();
  await guest.page.getByRole("alert").waitFor();
  expect(await message.inputValue()).toBe("Терминал не видит карту");
  await button(guest.page, "Отправить").click();
  await guest.page.getByText("Сообщение отправлено.").waitFor();
  expect(await message.inputValue()).toBe("");
  const stored = await guest.page.evaluate(() => Object.keys(localStorage).filter((key) => /session|device/.test(key)));
  expect([stored, server.requests("GET /v1/conversations").every(({ userId }) => userId === pavel.id)]).toEqual([
    [],
    true,
  ]);

  await row(page, "Зоя <i>Ким</i>").click();
  const panel = servicePanel(page);
  await panel.getByText("Терминал не видит карту").waitFor();
  await button(page, "Взять в работу").click();
  await panel.getByText(`Поддержка · ${pavel.name}`).waitFor();
  await page.locator(".composerRichInput").click();
  await page.keyboard.type("Здравствуйте! Протрите чип и попробуйте ещё раз");
  await page.keyboard.press("Enter");

  await button(page, "Тикет").last().click();
  await page.getByLabel("Система").fill("Jira");
  await page.getByLabel("Номер тикета").fill(" POS-7 ");
  await page.keyboard.press("Enter");
  await panel.getByText("POS-7 · Jira").waitFor();
  await button(page, "Перевести").click();
  await page.getByRole("combobox", { name: "Очередь" }).selectOption(QUEUES.acquiring.title);
  await button(page, "Перевести").last().click();
  await panel.getByText("Эквайринг", { exact: true }).waitFor();

  expect(await button(page, "Завершить").isEnabled()).toBe(false);
  await button(page, "Обработано").click();
  await panel.getByText("Активных запросов нет.").waitFor();
  await button(page, "Завершить").click();
  await panel.getByText("Чат обработан и находится в архиве.").waitFor();

  await button(page, "Скрыть панель обращений").click();
  await message.fill("Получилось, спасибо! А чек?");
  await button(guest.page, "Отправить").click();
  await page.locator(".threadHeader").getByText("Эквайринг · 1").click();
  await panel.getByText("Получилось, спасибо! А чек?").waitFor();
});

test("a signed-in client writes to a line, reads the answer in the service's name, and calls", async ({
  openPerson,
  server,
}) => {
  const { page } = await openPerson(pavel);
  await showProfile(page);
  await page.getByLabel("Сообщение").fill("Когда будет тираж?");
  // Its line stays chosen for whoever comes back, also when another stands first by now.
  await server.request(
    PRINTER.id,
    `PATCH /v1/client-service/spaces/${PRINT_SHOP.id}/queues/${PRINT_SHOP_LINES.orders.id}`,
    { public_sort_order: 9 },
  );
  await page.locator(".railItem", { hasText: "Звонки" }).click();
  await page.locator(".railItem", { hasText: "Чаты" }).click();
  await showProfile(page);
  await page.getByRole("button", { name: /^Заказы и тиражи/, pressed: true }).waitFor();
  await button(page, "Отправить обращение").click();
  await bubbles(page, "Когда будет тираж?").waitFor();
  const { conversations } = await server.request<{ conversations: { id: string; title: string }[] }>(
    PRINTER.id,
    "GET /v1/conversations",
  );
  const chat = conversations.find(({ title }) => title === pavel.name);
  server.post(PRINTER.id, chat?.id ?? "", "Завтра к обеду");
  const answer = page.locator(".messageRow", { hasText: "Завтра к обеду" });
  await answer.getByText(PRINT_SHOP_LINES.orders.title).waitFor();
  expect(await page.getByText(PRINTER.name).count()).toBe(0);
  expect(await servicePanel(page).count()).toBe(0);

  for (const name of ["Открыть профиль", "Открыть данные:"]) {
    await button(page, `${name} ${PRINT_SHOP_LINES.orders.title}`).click();
    await page.getByRole("heading", { name: PRINT_SHOP.title }).waitFor();
    await button(page, "Назад").click();
  }
  await button(page, "Начать аудиозвонок").click();
  await page.getByText(PRINTER.name).first().waitFor();
  expect(server.requests("POST /v1/calls")).toHaveLength(1);
});
