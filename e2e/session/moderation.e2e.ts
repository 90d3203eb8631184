/*
 * Runs reports, suspensions and blocks with several people's pages open at once, so that an action
 * on one is seen to take effect on another. A report goes from a member's chat or contact page to
 * the moderator's queue, where it is taken and then decided under a different status filter.
 * Requests sent straight to the server set up competing actions or show that a rule holds beyond
 * the interface. Failures are injected to check that a repeat neither duplicates a report nor
 * hides an error.
 */
import type { Page } from "playwright";
import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { signInThroughForm } from "../harness/browser.ts";
import { test } from "../harness/fixtures.ts";

const viktor = PEOPLE.viktor.id;
const QUEUE = { path: "/moderation/reports" };
const inChat = (id: string) => ({ path: `/?conversation=${id}` });
/**
 * The scope may be a page or a locator, so the same helper can press a button inside one card or
 * dialog.
 */
const button = (scope: Pick<Page, "getByRole">, name: string) => scope.getByRole("button", { name, exact: true });

/**
 * Expects the report to succeed: it waits for the confirmation and closes it. A submission that
 * should fail has to press the button itself.
 */
async function sendReport(page: Page) {
  await button(page, "Отправить жалобу").click();
  await button(page.getByRole("alertdialog", { name: "Жалоба отправлена" }), "Понятно").click();
}

test("a reported message is removed for everyone once a moderator decides so", async ({ server, openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel, inChat(CHATS.pavelMarina.id));
  server.post(PEOPLE.marina.id, CHATS.pavelMarina.id, "Пришлите код из SMS");
  const message = page.getByRole("region", { name: "История сообщений" }).getByText("Пришлите код из SMS");
  await message.click({ button: "right" });
  await page.getByRole("menuitem", { name: "Пожаловаться" }).click();
  await page.getByRole("radio", { name: "Спам или мошенничество" }).check();
  await page.getByLabel("Дополнительные сведения").fill("Похоже на взлом");

  // The server takes the report, so the repeat must not make a second card.
  server.faults.drop("POST /v1/reports", { lose: "answer", times: 1 });
  await button(page, "Отправить жалобу").click();
  await button(page.getByRole("alertdialog", { name: "Нет связи с сервером." }), "Понятно").click();
  // The form survives the lost answer, so it is sent again as it stands.
  await sendReport(page);

  const { page: moderator } = await openPerson(PEOPLE.viktor, QUEUE);
  // The details identify the card. Playwright refuses to click a locator that matches two
  // elements, so a duplicate report would fail the next step.
  const card = moderator.getByRole("article").filter({ hasText: "Похоже на взлом" });
  await card.getByText("Зафиксированные доказательства").click();
  expect(await card.innerText()).toMatch(/Спам или мошенничество[^]+Похоже на взлом[^]+Пришлите код из SMS/);
  await button(card, "Взять").click();
  // A taken report leaves the list on display. The card locator is looked up again on each use, so
  // it finds the same report after the filter is switched.
  await card.waitFor({ state: "detached" });
  await moderator.getByLabel("Статус").selectOption("in_review");
  await button(card, "Удалить сообщение").click();
  // The reporter's chat has been open throughout, and the message must vanish from it without a
  // reload.
  await message.waitFor({ state: "detached" });
});

test("a reported person is suspended, and comes back only when restored", async ({ server, openPerson }) => {
  // A message in a shared group gives the reporter an author button, through which the profile is
  // opened.
  const group = server.createGroup({ title: "Отдел", memberIds: [PEOPLE.pavel.id, PEOPLE.denis.id] });
  server.post(PEOPLE.denis.id, group.id, "Всем привет");
  // This page has to be open before the report: it makes the person show as online, and later it
  // is thrown out by the suspension.
  const { page: denis } = await openPerson(PEOPLE.denis);
  const { page } = await openPerson(PEOPLE.pavel, inChat(group.id));
  await button(page, `Открыть профиль ${PEOPLE.denis.name}`).click();
  await page.getByRole("main").getByText("В сети", { exact: true }).waitFor();
  await button(page, "Другие действия с контактом").click();
  await page.getByRole("menuitem", { name: "Пожаловаться" }).click();
  await sendReport(page);

  const { page: moderator } = await openPerson(PEOPLE.viktor, QUEUE);
  const card = moderator.getByRole("article").filter({ hasText: PEOPLE.denis.name });
  // The card must be drawn before the claim below, or the queue could load with the report already
  // taken.
  await button(card, "Взять").waitFor();
  const { reports } = await server.request<{ reports: { id: string }[] }>(viktor, "GET /v1/moderation/reports");
  // The claim goes past the page, which still offers the report as free. The press that follows
  // therefore meets a conflict.
  await server.request(viktor, `PATCH /v1/moderation/reports/${reports.at(-1)?.id}`, { action: "claim" });
  await button(card, "Взять").click();
  await moderator.getByText("Жалобу уже взял другой модератор.").waitFor();
  await moderator.getByLabel("Статус").selectOption("in_review");
  await button(moderator, "Приостановить").click();
  // Suspension ends the open session, and the line below checks that no new one can be minted
  // either.
  await denis.getByLabel("Номер телефона", { exact: true }).waitFor();
  expect(() => server.mintSession(PEOPLE.denis.id)).toThrow("приостановлен");

  // The suspension has settled the report, so the button to restore is looked for among the
  // resolved ones.
  await moderator.getByLabel("Статус").selectOption("resolved");
  await button(moderator, "Восстановить").click();
  await moderator.getByText("Доступ пользователя восстановлен.").waitFor();
  await signInThroughForm(denis, PEOPLE.denis.phone);
  await denis.getByRole("list", { name: "Список чатов" }).waitFor();

  await page.getByRole("tab", { name: "Группы" }).click();
  await page.getByRole("tabpanel", { name: "Группы" }).getByRole("button", { name: group.title }).click();
  await button(page, `Открыть профиль ${PEOPLE.denis.name}`).click();
  // The reporter can start a chat with the restored person again, right from the group.
  await button(page, "Написать").click();
  await button(page, `Открыть данные: ${PEOPLE.denis.name}`).waitFor();
});

test("the queue is closed to everyone else, and a failed access check can be repeated", async ({
  server,
  openPerson,
}) => {
  // With no times given the refusal stays until remove(), and it is set before the page opens
  // because the access check runs on loading the queue.
  const fault = server.faults.refuse("GET /v1/moderation/me", { status: 500 });
  const { page } = await openPerson(PEOPLE.pavel, QUEUE);
  await page.getByRole("alert").waitFor();
  fault.remove();
  await button(page, "Обновить").click();
  await page.getByText("Нет доступа к очереди модерации.").waitFor();
  // The server has to refuse the list itself, whatever the page displays.
  await expect(server.request(PEOPLE.pavel.id, "GET /v1/moderation/reports")).rejects.toThrow("Недостаточно прав");
  await button(page, "Вернуться").click();
  await page.getByRole("list", { name: "Список чатов" }).waitFor();
});

test("a block parts two people until it is lifted", async ({ server, openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel, inChat(CHATS.pavelMarina.id));
  const { page: marina } = await openPerson(PEOPLE.marina, inChat(CHATS.pavelMarina.id));
  const presence = marina.locator(".threadHeader").getByText("онлайн", { exact: true });
  const row = page.locator(".chatRowHead", { hasText: PEOPLE.marina.name });
  // A function rather than a promise, because it is called twice: once to be rejected under the
  // block and once to succeed after it.
  const write = () =>
    server.request(PEOPLE.marina.id, `POST /v1/conversations/${CHATS.pavelMarina.id}/messages`, { body: "Ау" });
  // Seeing the presence first gives its later disappearance a meaning.
  await presence.waitFor();

  await button(page, `Открыть данные: ${PEOPLE.marina.name}`).click();
  await button(page, "Другие действия с контактом").click();
  await page.getByRole("menuitem", { name: "Заблокировать" }).click();
  await button(
    page.getByRole("alertdialog", { name: `Заблокировать ${PEOPLE.marina.name}?` }),
    "Заблокировать",
  ).click();
  await page.getByText("Снять блокировку можно в профиле").waitFor();
  await row.waitFor({ state: "detached" });
  await presence.waitFor({ state: "detached" });
  await expect(write()).rejects.toThrow("Недостаточно прав");

  // The list of blocks must fail on a fresh load, so the fault is in place before the reload.
  const outage = server.faults.refuse("GET /v1/user-blocks", { status: 500 });
  await page.reload();
  await button(page, "Открыть профиль").click();
  await button(page, "Аккаунт и безопасность").click();
  const blocks = page.getByRole("region", { name: "Заблокированные пользователи" });
  await button(blocks, "Повторить").waitFor();
  // A failed load must not pass for an empty list.
  expect(await blocks.getByText("Список пуст.").count()).toBe(0);
  outage.remove();
  await button(blocks, "Повторить").click();
  await button(page.getByRole("group", { name: PEOPLE.marina.name }), "Разблокировать").click();
  await page.getByText("Список пуст.").waitFor();
  await row.waitFor();
  // A rejection here would fail the test, so no further check is needed.
  await write();
});
