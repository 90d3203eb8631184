/*
 * Reports a problem with a past call and checks the network from the help window, then repeats the
 * check with the server offline. What the app sends is read from the server's record of
 * diagnostics requests. No microphone may be opened on the way, so captures are watched from the
 * start.
 */
import { expect } from "vitest";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { capturedTracks, watchMedia } from "../harness/callMedia.ts";
import { test } from "../harness/fixtures.ts";
import { button } from "../harness/screen.ts";

const { pavel, marina } = PEOPLE;

test("a problem is reported and the network checked, without a microphone", async ({ server, openPerson }) => {
  const { id } = await server.calls.start(marina.id, pavel.id, "audio");
  // The call is over before the app opens, which leaves it in the history to be reported on.
  await server.calls.leave(marina.id);
  const { page } = await openPerson(pavel);
  await watchMedia(page);
  const reports = () => server.requests("POST /v1/call-diagnostics");

  await page.getByRole("tab", { name: "Звонки" }).click();
  await button(page, "Помощь со звонками").click();
  await page.getByRole("option", { name: /^Статус пилота · / }).waitFor({ state: "attached" });
  await page.getByLabel("Что произошло?").selectOption("Звук прерывался");
  await button(page, "Отправить отчёт").click();
  await page.getByText("Спасибо! Отчёт сохранён").waitFor();
  expect(await button(page, "Отчёт сохранён").isDisabled()).toBe(true);
  await expect
    .poll(reports, { timeout: 20_000 })
    .toMatchObject([{ body: { call_id: id, events: [{ event_type: "user_feedback", issue: "interrupted_audio" }] } }]);

  await button(page, "Проверить соединение сейчас").click();
  await page.getByText("Сервис звонков: Доступен").waitFor();
  await page.getByText("Защищённый ретранслятор: Не настроен или не поддерживается").waitFor();
  // One request came from the report above, and the second comes from this check.
  await expect.poll(() => reports().length, { timeout: 20_000 }).toBe(2);
  expect(await capturedTracks(page)).toEqual([]);

  server.goOffline();
  await button(page, "Проверить соединение сейчас").click();
  await page.getByText("Сервис звонков: Нет подтверждения доступности").waitFor();

  await page.keyboard.press("Escape");
  // Closing the window must give the focus back to the button that opened it.
  await page.locator('[aria-label="Помощь со звонками"]:focus').waitFor();
});
