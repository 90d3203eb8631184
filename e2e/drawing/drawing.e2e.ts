import type { Page } from "playwright";
import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { pressInCall } from "../conferences/meetingPage.ts";
import { test } from "../harness/fixtures.ts";
import { button, showChat } from "../harness/screen.ts";
import { drawLine, marksOn } from "./drawingPage.ts";

const { pavel, marina, olga } = PEOPLE;
const PATIENT = { timeout: 20_000 };
const WIDE = { viewport: { width: 1440, height: 900 } };
const SHEET = "GET /v1/conference-sessions/:id/whiteboard";

const hasDrawingCode = (page: Page) =>
  page.evaluate(() => {
    // By default a page remembers 250 requests, and a call soon makes more.
    performance.setResourceTimingBufferSize(10_000);
    return performance.getEntriesByType("resource").some(({ name }) => name.includes("drawingViews"));
  });

test("two people draw on the screen that one of them shows, and each sees both lines", async ({ openPerson }) => {
  const [hers, his] = await Promise.all([openPerson(marina, WIDE), openPerson(pavel, WIDE)]);
  await showChat(hers.page, pavel.name);
  await button(hers.page, "Начать аудиозвонок").click();
  await his.page.getByRole("button", { name: "Принять", exact: true }).click();
  await hers.page.getByText("2 в звонке").waitFor();
  await pressInCall(hers.page, "Показ экрана");
  await his.page.locator(".shareFrame", { hasText: marina.name }).waitFor();

  expect(await hasDrawingCode(his.page)).toBe(false);
  await pressInCall(his.page, "Рисовать");
  await button(his.page, "Маркер").click();
  expect(await hasDrawingCode(his.page)).toBe(true);
  await drawLine(his.page, [0.2, 0.5], [0.4, 0.7], [0.6, 0.4]);
  await expect.poll(() => marksOn(hers.page), PATIENT).toBe(1);
  await pressInCall(hers.page, "Рисовать");
  await drawLine(hers.page, [0.2, 0.8], [0.8, 0.8]);
  await expect.poll(() => marksOn(his.page), PATIENT).toBe(2);
  await his.page.keyboard.press("Control+z");
  await expect.poll(() => marksOn(hers.page), PATIENT).toBe(1);
});

test("who comes late to a meeting finds what was drawn, and the sheet ends up in the chat", async ({
  server,
  openPerson,
}) => {
  // Whoever comes late is still being called.
  server.settings.ringSeconds = 300;
  const { page } = await openPerson(pavel, WIDE);
  await showChat(page, CHATS.launch.title);
  // Whether there is a sheet is asked until there is an answer, and nothing loads for that.
  server.faults.drop(SHEET, { times: 1 });
  await button(page, "Начать конференцию").click();
  await page.getByText("1 в звонке", { exact: true }).waitFor();
  await expect.poll(() => server.requests(SHEET).length, PATIENT).toBeGreaterThan(1);
  expect(await hasDrawingCode(page)).toBe(false);
  await pressInCall(page, "Показ экрана");
  await page.locator(".shareFrame").waitFor();
  await pressInCall(page, "Рисовать");
  await button(page, "Рисовать на экране").click();
  await drawLine(page, [0.3, 0.5], [0.6, 0.5]);
  await button(page, "Готово").click();
  await pressInCall(page, "Рисовать");
  await button(page, "Создать лист для рисования").click();
  await page.getByRole("toolbar", { name: "Рисование на листе" }).waitFor();
  await drawLine(page, [0.3, 0.3], [0.6, 0.6]);

  const late = (await openPerson(olga, WIDE)).page;
  await late.getByRole("alert").getByRole("button", { name: "Войти" }).click();
  await late.locator(".shareFrame").waitFor();
  await expect.poll(() => marksOn(late), PATIENT).toBe(1);
  await button(late, "Открыть лист для рисования").click();
  await drawLine(late, [0.3, 0.8], [0.7, 0.8]);
  await expect.poll(() => marksOn(page), PATIENT).toBe(2);

  await pressInCall(page, "Остановить показ");
  await page.getByRole("toolbar", { name: "Рисование на листе" }).waitFor();
  await server.request(pavel.id, `POST /v1/conferences/${await conferenceId()}/end`);
  await expect.poll(() => server.messages(CHATS.launch.id).at(-1)?.body, PATIENT).toMatch(/Лист для рисования/);

  async function conferenceId() {
    const { conferences } = await server.request<{ conferences: { id: string; status: string }[] }>(
      pavel.id,
      "GET /v1/conferences",
    );
    return conferences.find(({ status }) => status === "ongoing")?.id;
  }
});
