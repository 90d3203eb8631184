import type { Page } from "playwright";
import { expect } from "vitest";
import { formatLocalDateTime } from "../../client/conferences/schedule/meetingTimeRules.ts";
import type { Conference } from "../../client/records/conference.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import type { MessengerServer } from "../../platform/messenger/server.ts";
import { signInThroughForm } from "../harness/browser.ts";
import { test } from "../harness/fixtures.ts";
import { button } from "../harness/screen.ts";
import { door, invitees, openMeeting, openPlanner } from "./plannerPage.ts";

const { pavel, marina } = PEOPLE;
const DAY = 86_400_000;
const ZONE = "Asia/Vladivostok";

async function meetingsNamed(server: MessengerServer, title: string): Promise<Conference[]> {
  const { conferences } = await server.request<{ conferences: Conference[] }>(marina.id, "GET /v1/conferences");
  return conferences.filter((conference) => conference.title === title);
}

test("a weekly meeting is planned once though its answer is lost, moved, and cancelled for one week", async ({
  server,
  openPerson,
}) => {
  const [{ page }, { page: hers }] = [
    await openPerson(pavel, { timezoneId: "Europe/Moscow" }),
    await openPerson(marina),
  ];
  await hers.locator(".chatRow").first().waitFor();
  await openPlanner(page);
  const firstDay = formatLocalDateTime(Date.now() + 2 * DAY, ZONE).slice(0, 10);
  await page.getByLabel("Название").fill("Летучка");
  await page.getByRole("radio", { name: "Запланировать" }).click();
  await page.getByLabel("Часовой пояс").fill(ZONE);
  await page.getByLabel("Дата").fill(firstDay);
  await page.getByLabel("Время").fill("10:00");
  await page.getByText(/^По вашему времени: .+ 03:00$/).waitFor();
  await page.getByLabel("Повторение").selectOption("По дням недели");
  await invitees(page).fill("Ларина");
  await button(page, /Марина Ларина.*Добавить/).click();
  await invitees(page).fill("guest@veter.example");
  await page.keyboard.press("Enter");

  server.faults.drop("POST /v1/conferences", { lose: "answer", times: 1 });
  await button(page, "Создать и пригласить").click();
  await button(page, "Повторить сохранение").click();
  await door(page).getByText("Встреча запланирована").waitFor();
  await hers.getByText("Приглашение на встречу: Летучка").waitFor();
  const startsAt = async () => {
    const [meeting, ...others] = await meetingsNamed(server, "Летучка");
    expect(others).toEqual([]);
    return formatLocalDateTime(meeting?.planned_start_at ?? "", ZONE);
  };
  expect(await startsAt()).toBe(`${firstDay}T10:00`);

  await button(page, "Настройки серии").click();
  await page.getByLabel("Время").fill("11:30");
  await button(page, "Сохранить и уведомить").click();
  await door(page).getByText("11:30").waitFor();
  await button(page, "Отменить встречу").click();
  await button(page, "Да, отменить").click();
  await page.getByText(/^Встреча «Летучка» .+ отменена\. Остальные встречи серии остаются в силе\.$/).waitFor();
  const nextWeek = new Date(Date.parse(firstDay) + 7 * DAY).toISOString().slice(0, 10);
  await expect.poll(startsAt).toBe(`${nextWeek}T11:30`);
  await hers.getByText(/^Встреча изменена: Летучка · .+\d\d:\d\d$/).waitFor();

  const download = page.waitForEvent("download");
  await button(page, "Скачать .ics").click();
  expect((await download).suggestedFilename()).toBe("conference.ics");
});

test("the page of a meeting goes with it when it is moved, though the news comes before the answer", async ({
  openPerson,
}) => {
  const { page } = await openPerson(pavel);
  const title = "Тираж карты: приёмка цветопробы";
  await openMeeting(page, title);
  await button(page, "Изменить встречу и участников").click();
  await page.getByLabel("Время").fill("16:45");
  const listed = page.locator(".meetingRow", { hasText: title }).locator("time");
  const before = await listed.innerText();
  await page.route("**/v1/conferences/*/plan", async (route) => {
    const response = await route.fetch();
    await expect.poll(() => listed.innerText()).not.toBe(before);
    await route.fulfill({ response });
  });
  await button(page, "Сохранить и уведомить").click();
  await page.getByRole("region", { name: "Информация о встрече" }).getByText("16:45").waitFor();
  await button(page, "Изменить встречу и участников").waitFor();
});

test("whoever cancels a whole plan on its page is told so as the page closes", async ({ openPerson }) => {
  const { page } = await openPerson(pavel);
  for (const title of ["Тираж карты: приёмка цветопробы", "Планёрка запуска"]) {
    await openMeeting(page, title);
    await button(page, "Отменить встречу").click();
    const wholeSeries = page.getByRole("radio", { name: "Все будущие встречи серии" });
    if (await wholeSeries.isVisible()) await wholeSeries.click();
    await button(page, "Да, отменить").click();
    await page.getByText(`Встреча «${title}» отменена`, { exact: true }).waitFor();
  }
});

test("whoever has edited a plan that is another by now reads it anew, and can save then", async ({ openPerson }) => {
  const [{ page }, { page: other }] = [await openPerson(pavel), await openPerson(pavel)];
  const title = (one: Page) => one.getByLabel("Название");
  for (const one of [page, other]) {
    await openMeeting(one, "Планёрка запуска");
    await button(one, "Настройки серии").click();
  }
  await title(page).fill("Летучка");
  await title(other).fill("Планёрка");
  await button(other, "Сохранить и уведомить").click();
  await button(other, "Настройки серии").waitFor();

  await button(page, "Сохранить и уведомить").click();
  await button(page, "Обновить данные").click();
  await button(page, "Загрузить").click();
  await button(page, "Настройки серии").click();
  await expect.poll(() => title(page).inputValue()).toBe("Планёрка");
  await title(page).fill("Летучка");
  await button(page, "Сохранить и уведомить").click();
  await button(page, "Настройки серии").waitFor();
});

test("a guest follows the link, signs up, types the password, and is let in; a colleague joins from the page", async ({
  server,
  openPerson,
}) => {
  const { page: his } = await openPerson(pavel);
  await openPlanner(his);
  await his.getByLabel("Название").fill("Показ партнёрам");
  await invitees(his).fill("Ларина");
  await button(his, /Марина Ларина.*Добавить/).click();
  await his.getByRole("switch", { name: "Защитить вход паролем" }).click();
  await his.getByLabel("Пароль", { exact: true }).fill("север");
  await button(his, "Создать и пригласить").click();
  await his.locator(".callPanel").waitFor();

  const [meeting] = await meetingsNamed(server, "Показ партнёрам");
  const { page: guest } = await openPerson(null, { path: `/conference/${meeting?.join_link_token}` });
  await button(guest, /Войти в веб-версии/).click();
  await signInThroughForm(guest, "+79215550177");
  await button(guest, "Принять и продолжить").click();
  await guest.getByLabel("Имя").fill("Егор");
  await guest.getByLabel("Фамилия").fill("Лисин");
  await button(guest, "Без фото").click();
  const password = guest.getByLabel("Пароль конференции", { exact: true });
  await guest.locator(".doorForm input:focus").fill("юг");
  await button(guest, "Присоединиться").click();
  await guest.getByText("Неверный пароль конференции.").waitFor();
  await password.fill("север");
  await password.press("Enter");
  await door(guest).getByText("Запрос на вход отправлен").waitFor();
  expect(await guest.locator(".callPanel").count()).toBe(0);

  const { conference } = await server.request<{ conference: Conference }>(
    pavel.id,
    `GET /v1/conferences/${meeting?.id}`,
  );
  const [waiting] = conference.pending_join_requests ?? [];
  await server.request(pavel.id, `PUT /v1/conferences/${meeting?.id}/join-requests/${waiting?.user_id}`, {
    approve: true,
  });
  await guest.locator(".callPanel").waitFor();

  const { page: hers } = await openPerson(marina);
  await hers.locator(".railItem", { hasText: "Звонки" }).click();
  await hers.locator(".liveMeeting", { hasText: "Показ партнёрам" }).press("Enter");
  await hers
    .locator("section:focus")
    .filter({ has: door(hers) })
    .waitFor();
  await button(hers, "Присоединиться").click();
  await hers.locator(".callPanel").waitFor();
}, 120_000);
