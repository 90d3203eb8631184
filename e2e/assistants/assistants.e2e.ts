import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { bubbles, field, openChat, write } from "../harness/chatPage.ts";
import { test as flowTest } from "../harness/fixtures.ts";
import { button } from "../harness/screen.ts";

const { pavel } = PEOPLE;

const test = flowTest.extend({ serverOptions: { answers: true, answerPace: 0.3 } });

test("a tool is connected in a window, or in a frame when none may open, and the request goes again", async ({
  server,
  openPerson,
}) => {
  const { page } = await openPerson(pavel);
  const asked = (body: string) => server.messages(CHATS.assistant.id).filter((message) => message.body === body).length;
  await openChat(page, CHATS.assistant.title);
  await write(page, "Покажи встречи");
  const [popup] = await Promise.all([page.waitForEvent("popup"), button(page, "Подключить").click()]);
  // Only the tool's own page can report success.
  await page.evaluate(() => postMessage({ type: "calendar-auth-complete" }, "*"));
  await Promise.all([popup.waitForEvent("close"), button(popup, "Разрешить").click({ noWaitAfter: true })]);
  await page.getByText("Команда запуска · Северный банк").waitFor();
  expect(asked("Покажи встречи")).toBe(2);
  await field(page).click();
  await write(page, "Рабочий");
  await bubbles(page, "Созвон с типографией").waitFor();

  await page.evaluate(() => void (window.open = () => null));
  await write(page, "Исследуй вклады");
  const connect = bubbles(page, "Начну, как только выберете").getByRole("button", { name: "Подключить" });
  await connect.click();
  await button(page, "Закрыть окно авторизации").click();
  await connect.click();
  await page.frameLocator("dialog iframe").getByRole("button", { name: "Разрешить" }).click();
  await bubbles(page, "В ваших сделках").waitFor();
  expect([asked("Исследуй вклады"), await page.getByRole("dialog").count()]).toEqual([2, 0]);
});

test("a research does without a connector, is cancelled, goes on, fails and ends", async ({ server, openPerson }) => {
  const { page } = await openPerson(pavel);
  const resume = button(page, "Повторить из сохранённого запуска");
  await openChat(page, CHATS.assistant.title);
  await write(page, "Исследуй конкурентов");
  await bubbles(page, "Начну, как только выберете").waitFor();
  // What the card repeats is the question above it.
  await write(page, "Спасибо");
  await bubbles(page, "Спасибо").locator(".bubble-own").waitFor();
  server.settings.answerPace = 3;
  await button(page, "Продолжить без CRM").dblclick();
  await button(page, "Отменить исследование").click();
  await bubbles(page, "Остановила исследование").waitFor();

  server.settings.answerPace = 0.05;
  await resume.click();
  await bubbles(page, "Источник не ответил").getByRole("button", { name: "Повторить" }).click();
  const report = bubbles(page, "Сделки из CRM не учтены");
  const work = report.getByRole("button", { name: "Ход работы" });
  // It stays open where it was seen in progress.
  if ((await work.getAttribute("aria-expanded")) === "false") await work.click();
  await report.getByText(/Выписываю факты · 6 источн\. · \d+ фактов/).waitFor();
  expect([await resume.count(), await bubbles(page, "Исследуй конкурентов").locator(".bubble-own").count()]).toEqual([
    0, 2,
  ]);
});
