import type { Page } from "playwright";
import { expect } from "vitest";
import type { Conference } from "../../client/records/conference.ts";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { test } from "../harness/fixtures.ts";
import { button } from "../harness/screen.ts";

const records = (page: Page) => page.locator(".callRecord strong").allInnerTexts();

test("what is to come and what was: found, read and followed into its chat, at a zoom of 200 %", async ({
  openPerson,
}) => {
  const { page } = await openPerson(PEOPLE.pavel, { viewport: { width: 960, height: 540 } });
  await page.getByRole("tab", { name: "Звонки", exact: true }).click();
  await button(page, "Планёрка запуска").click();
  const planned = page.getByRole("region", { name: "Информация о встрече" });
  await planned.getByText("Еженедельно · пн").waitFor();
  await planned.getByText("В назначенное время позвоним участникам Велмо").waitFor();
  // The list scrolls with what stands around it, which would leave it no room.
  const panel = page.getByRole("tabpanel", { name: "Предстоящие" });
  expect(await panel.evaluate((element) => element.scrollHeight - element.clientHeight)).toBe(0);

  const tabs = page.getByRole("tablist", { name: "Звонки", exact: true });
  await tabs.getByRole("tab", { name: "Предстоящие" }).press("ArrowRight");
  await expect.poll(() => records(page)).toContain(CHATS.launch.title);
  await page.getByLabel("Поиск по чатам").fill("статус");
  await expect.poll(() => records(page)).toEqual([CHATS.pilot.title]);

  await button(page, new RegExp(`^${CHATS.pilot.title}`)).click();
  const held = page.getByRole("region", { name: "Информация о завершённом звонке" });
  await held.getByRole("row", { name: new RegExp(PEOPLE.viktor.name) }).waitFor();
  expect(await held.locator(".facts").innerText()).toContain("10 из 10");
  await button(page, "Открыть чат").click();
  await page.getByRole("article", { name: `Итоги встречи: ${CHATS.pilot.title}` }).waitFor();
  // The list stays, and so does the search in it.
  expect(await records(page)).toEqual([CHATS.pilot.title]);

  await button(page, "Создать конференцию").click();
  await page.getByRole("form", { name: "Создать конференцию" }).waitFor();
});

test("a meeting whose time has come leads in from its page and, at once, from the top of the list", async ({
  openPerson,
  server,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await page.getByRole("tab", { name: "Звонки", exact: true }).click();
  await button(page, "Планёрка запуска").click();
  await page.getByRole("region", { name: "Информация о встрече" }).waitFor();
  const { conferences } = await server.request<{ conferences: Conference[] }>(PEOPLE.pavel.id, "GET /v1/conferences");
  const start = conferences.find(({ title }) => title === "Планёрка запуска")?.planned_start_at ?? "";
  await page.clock.setFixedTime(start);
  await button(page, /^Ожидает начала Планёрка запуска/).waitFor({ timeout: 8000 });
  await button(page, "Открыть конференцию").click();
  await button(page, "Присоединиться").waitFor();
});

test("meetings that the server has refused are there at the next look", async ({ openPerson, server }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  const refusal = server.faults.refuse("GET /v1/conferences", { status: 404, message: "Не найдено" });
  await page.getByRole("tab", { name: "Звонки", exact: true }).click();
  await page.getByText("Не удалось загрузить звонки").waitFor();
  refusal.remove();
  await page.getByRole("tab", { name: "Каналы" }).click();
  await page.getByRole("tab", { name: "Звонки", exact: true }).click();
  await button(page, "Планёрка запуска").waitFor();
});

test("a page that did not load can be asked for again", async ({ openPerson, server }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await page.getByRole("tab", { name: "Звонки", exact: true }).click();
  await page.getByRole("tab", { name: "История" }).click();
  server.faults.refuse("GET /v1/conference-sessions/:id", { times: 1, status: 503, message: "Сервис перегружен" });
  await button(page, new RegExp(`^${CHATS.launch.title}`)).click();
  await page.getByText("Сервис перегружен").waitFor();
  await button(page, "Повторить").click();
  await page.getByRole("region", { name: "Информация о завершённом звонке" }).getByRole("table").waitFor();
});
