import type { Page } from "playwright";
import type { Conference } from "../../client/records/conference.ts";
import { PEOPLE, SAMPLE_CONFERENCE_LINK } from "../../platform/messenger/sample/facts.ts";
import type { MessengerServer } from "../../platform/messenger/server.ts";
import { button, type MainScreen } from "../harness/screen.ts";
import { door, invitees, openMeeting, openPlanner } from "./plannerPage.ts";

const { pavel, marina, anna } = PEOPLE;

const LINK = `/conference/${SAMPLE_CONFERENCE_LINK}`;

/** Павел has opened the meeting that the sample link leads to. It takes a password. */
async function openDoors(server: MessengerServer): Promise<string> {
  const { conference } = await server.request<{ conference: Conference }>(
    pavel.id,
    `GET /v1/conference-links/${SAMPLE_CONFERENCE_LINK}`,
  );
  const path = `/v1/conferences/${conference.id}`;
  await server.request(pavel.id, `PUT ${path}/password`, { password_required: true, password: "рассвет" });
  await server.request(pavel.id, `POST ${path}/join`);
  return path;
}

async function followLink(page: Page) {
  await button(page, /Войти в веб-версии/).click();
  await door(page).waitFor();
}

async function planSeries(page: Page) {
  await openPlanner(page);
  await page.getByLabel("Название").fill("Тираж карты «Север»");
  await page.getByRole("radio", { name: "Запланировать" }).click();
  await page.getByLabel("Повторение").selectOption("weekly");
  await page.getByLabel("Завершение").selectOption("count");
  await invitees(page).fill("Ларина");
  await button(page, /Марина Ларина/).click();
  await invitees(page).fill("e.morozova@veter.example");
  await page.keyboard.press("Enter");
  await invitees(page).fill("Ол");
  await button(page, /Ольга Соколова/).waitFor();
}

export const screens: readonly MainScreen[] = [
  { name: "conference-planner", person: pavel, reach: planSeries },
  {
    name: "conference-series-settings",
    person: pavel,
    async reach(page) {
      await openMeeting(page, "Планёрка запуска");
      await button(page, "Настройки серии").click();
      await button(page, "Сохранить и уведомить").waitFor();
    },
  },
  {
    name: "conference-link",
    person: pavel,
    path: LINK,
    reach: (page) => button(page, /Войти в веб-версии/).waitFor(),
  },
  {
    name: "conference-invitations",
    person: pavel,
    async reach(page) {
      await openPlanner(page);
      await page.getByLabel("Название").fill("Приёмка терминалов");
      await page.getByRole("radio", { name: "Запланировать" }).click();
      await invitees(page).fill("e.morozova@veter.example");
      await button(page, "Создать и пригласить").click();
      await button(page, "Отменить встречу").click();
    },
  },
  { name: "conference-entry", person: anna, path: LINK, prepare: openDoors, reach: followLink },
  {
    name: "conference-management",
    person: marina,
    path: LINK,
    prepare: openDoors,
    async reach(page) {
      await followLink(page);
      await page.getByText("Управление конференцией").click();
      await page.getByText("Завершить конференцию для всех участников.").scrollIntoViewIfNeeded();
    },
  },
  {
    name: "conference-rejected",
    person: anna,
    path: LINK,
    async prepare(server) {
      const path = await openDoors(server);
      const request = { join_link_token: SAMPLE_CONFERENCE_LINK, password: "рассвет" };
      await server.request(anna.id, `POST ${path}/join`, request);
      await server.request(pavel.id, `PUT ${path}/join-requests/${anna.id}`, { approve: false });
    },
    async reach(page) {
      await followLink(page);
      await page.getByText("Запрос на вход отклонён").waitFor();
    },
  },
];
