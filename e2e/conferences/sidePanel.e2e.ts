/*
 * Drives a meeting's side panel in a real browser as pavel, while anna, aliya and marina act
 * through the server. holdMeeting sets the meeting up, pressInCall works the buttons of the call,
 * and actIn sends a request as another person. The steps form one chain: each leaves the panel as
 * the next one needs it, so they cannot be reordered freely. The draft typed into marina's chat at
 * the start is read back only at the end, once the meeting has been left.
 */
import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { field, fieldText, openChat, write } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";
import { actIn, holdMeeting, pressInCall } from "./meetingPage.ts";

const { pavel, marina, anna, ilya, aliya } = PEOPLE;

test("in a meeting one lets a guest in, stops a call, writes to all and declines a caller; the chat before comes back", async ({
  server,
  openPerson,
}) => {
  const { page } = await openPerson(pavel, { viewport: { width: 1440, height: 900 } });
  await openChat(page, marina.name);
  await page.keyboard.insertText("Перезвоню после планёрки");
  const { id, join_link_token } = await holdMeeting(server);
  await page.getByRole("alert").getByRole("button", { name: "Войти" }).click();

  await pressInCall(page, /^Участники/);
  const side = page.getByRole("complementary", { name: "Участники, чат и модерация" });
  const person = (name: string) => side.getByRole("listitem").filter({ hasText: name });
  const waiting = side.getByRole("region", { name: "Ожидают входа" });
  // The section itself must hold the focus: a focused button inside it would not pass. It is
  // polled because the focus may move only after the section is drawn.
  const expectFocus = () =>
    expect.poll(() => waiting.evaluate((section) => section === document.activeElement)).toBe(true);
  await expectFocus();
  await waiting.getByRole("button", { name: "Пустить" }).click();
  await waiting.waitFor({ state: "detached" });
  // Asked as anna, so it proves that the server admitted her and not just that the waiting section
  // went away.
  const guest = await actIn(server, anna, `GET /v1/conferences/${id}`);
  expect(guest.current_user_join_state).toBe("approved");

  await side.getByRole("button", { name: "Пригласить участника" }).click();
  await actIn(server, aliya, `POST /v1/conferences/${id}/join`, { join_link_token });
  await waiting.waitFor();
  // These keys go to whatever has the focus. They reach the search field only if aliya, who has
  // just begun to wait, did not pull the focus to the waiting section.
  await page.keyboard.type("Ил");
  expect(await side.getByLabel("Имя или номер телефона").inputValue()).toBe("Ил");
  await side.getByRole("button", { name: "Закрыть поиск" }).click();
  await page.getByRole("button", { name: "Открыть список ожидающих" }).click();
  await expectFocus();
  await waiting.getByRole("button", { name: "Нет" }).click();
  await waiting.waitFor({ state: "detached" });

  await person(ilya.name).getByRole("button", { name: "Прекратить вызов" }).click();
  await person(ilya.name).getByText("Вызов отменён").waitFor();

  await side.getByRole("tab", { name: "Чат" }).click();
  await side.locator("[data-message-id]").last().waitFor();
  // field(page) below is given the whole page and not the panel, so a second thread panel would
  // leave it open which chat gets the message.
  expect(await page.locator(".threadPanel").count()).toBe(1);
  await field(page).click();
  await write(page, "Ссылку на макет отправил");
  await expect.poll(() => server.messages(CHATS.development.id).at(-1)?.body).toBe("Ссылку на макет отправил");

  // The list, which tells of calls elsewhere, is behind the meeting.
  await server.calls.start(marina.id, pavel.id, "audio");
  const caller = page.getByRole("alert").filter({ hasText: "Входящий звонок" });
  await caller.getByRole("button", { name: "Отклонить" }).click();
  await caller.waitFor({ state: "detached" });

  // The meeting goes on beside the chats of a space.
  await page.locator(".railSpaces").getByTitle("Северный банк", { exact: true }).click();
  await page.locator(".sidebarPlace", { hasText: "Северный банк" }).waitFor();
  expect(await page.locator(".detailsPage").count()).toBe(0);

  // Where it covers the call, the keyboard does not reach the buttons below it.
  await page.setViewportSize({ width: 640, height: 400 });
  // For Playwright, hidden is also met by an element that has been removed, so either way of
  // withdrawing the call passes.
  await page.locator(".callPanel").waitFor({ state: "hidden" });
  await page.setViewportSize({ width: 1440, height: 900 });

  // On the whole screen, too, the panel stands beside the call and not on its buttons.
  await side.getByRole("button", { name: "Скрыть правую панель" }).click();
  await pressInCall(page, "Расширить звонок на область списка чатов");
  await pressInCall(page, "Показ экрана");
  await page.locator(".shareFrame").dblclick();
  await pressInCall(page, /^Участники/);
  await side.waitFor();
  await pressInCall(page, "Выйти");
  await page.getByRole("dialog").getByRole("button", { name: "Выйти", exact: true }).click();
  await page.getByRole("heading", { name: marina.name }).waitFor();
  await fieldText(page).toBe("Перезвоню после планёрки");
});
