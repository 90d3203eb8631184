/*
 * Drives the status editor in a real browser and checks what the person and a colleague see. The
 * first test keeps two people's pages open and pairs each action on one with a wait on the other,
 * so a change has to arrive without a reload. The second keeps one unsaved draft alive through a
 * cancelled Back step and two refused saves, then inspects the request that gets through. Both
 * enter through openStatusEditor, whose returned locator is looked up afresh on each use.
 */
import type { Page } from "playwright";
import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { test } from "../harness/fixtures.ts";

const SAVE = "PUT /v1/profile/me/status";

async function openStatusEditor(page: Page) {
  await page.getByRole("button", { name: "Открыть профиль", exact: true }).click({ button: "right" });
  await page.getByRole("menuitem", { name: "Изменить статус" }).click();
  const dialog = page.getByRole("dialog", { name: "Мой статус" });
  await dialog.waitFor();
  return dialog;
}

test("a colleague sees a status change, its reset and the sign-off as they happen", async ({ openPerson }) => {
  const marina = await openPerson(PEOPLE.marina);
  const { page: pavel } = await openPerson(PEOPLE.pavel, { path: `/?conversation=${CHATS.pavelMarina.id}` });
  const header = pavel.locator(".threadHeader");
  await header.getByText("онлайн", { exact: true }).waitFor();

  const dialog = await openStatusEditor(marina.page);
  // The arrow key moves the choice to the status that is expected below as "Отошёл", so the dialog
  // must open with the focus among its options.
  await marina.page.keyboard.press("ArrowDown");
  await dialog.getByRole("radio", { name: "1 час" }).click();
  // The padding is deliberate: the colleague's label is matched without the outer spaces.
  await dialog.getByLabel("Текст статуса").fill("  отвечу после обеда ");
  await marina.page.keyboard.press("Enter");
  await dialog.waitFor({ state: "detached" });
  // Closing the dialog must also hand the focus back to the profile button.
  await marina.page.locator(".railProfileButton:focus").getByRole("img", { name: "Отошёл" }).waitFor();
  await pavel
    .getByRole("list", { name: "Список чатов" })
    .getByRole("img", { name: "Отошёл: отвечу после обеда" })
    .waitFor();
  // [^] matches line breaks too, which innerText may put between the status and its message.
  expect(await header.innerText()).toMatch(/отошёл[^]+отвечу после обеда/);

  await marina.page.getByRole("button", { name: "Открыть профиль", exact: true }).click();
  await marina.page.getByRole("button", { name: "Изменить статус: Отошёл" }).click();
  await dialog.getByRole("button", { name: "Сбросить статус" }).click();
  await header.getByText("онлайн", { exact: true }).waitFor();

  await pavel.getByRole("button", { name: `Открыть данные: ${PEOPLE.marina.name}` }).click();
  const contact = pavel.getByRole("main");
  await contact.getByText("В сети", { exact: true }).waitFor();
  // The colleague's contact page is already open, so the change to last-seen has to reach it live.
  await marina.page.close();
  await contact.getByText(/^Был\(а\) /).waitFor();
});

test("the draft outlasts a refusal, a rate limit and the Back step", async ({ server, openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel, { timezoneId: "Asia/Tokyo" });
  const dialog = await openStatusEditor(page);
  const save = dialog.getByRole("button", { name: "Сохранить статус" });
  expect(await save.isDisabled()).toBe(true);
  await dialog.getByRole("radio", { name: "В отпуске" }).click();

  // Back with an unsaved choice raises the confirmation, and cancelling it must keep both the
  // dialog and the draft.
  await page.evaluate(() => history.back());
  await page
    .getByRole("alertdialog", { name: "Закрыть без сохранения" })
    .getByRole("button", { name: "Отмена" })
    .click();

  server.faults.refuse(SAVE, { status: 503, times: 1 });
  await save.click();
  await dialog.getByText("Статус временно недоступен").waitFor();

  // A fixed clock stops Date.now but lets timers run, so the countdown stays at 60 until the clock
  // is moved on by 60,000 ms.
  await page.clock.setFixedTime(Date.now());
  server.faults.refuse(SAVE, { status: 429, times: 1 });
  await save.click();
  await dialog.getByText("Повторите через 60 сек.").waitFor();
  expect(await save.isDisabled()).toBe(true);
  await page.clock.setFixedTime(Date.now() + 60_000);
  await dialog.getByText("Можно повторить сохранение").waitFor();

  // Five days of 86,400,000 ms lie ahead, and the first ten characters of the ISO string are the
  // YYYY-MM-DD that a date field takes.
  await dialog.getByLabel("Вернусь").fill(new Date(Date.now() + 5 * 86_400_000).toISOString().slice(0, 10));
  await save.click();
  await dialog.waitFor({ state: "detached" });
  // Midnight in Tokyo, at UTC+9, is 15:00 UTC, so the time of day shows that the page's zone was
  // applied. The date is left open because it depends on the day of the run.
  expect(server.requests(SAVE).at(-1)?.body).toEqual({
    kind: "vacation",
    message: "",
    time_zone: "Asia/Tokyo",
    expires_at: expect.stringMatching(/T15:00:00/),
  });
  await expect.poll(() => page.evaluate(() => history.state?.dialogEntryId)).toBeUndefined();
});
