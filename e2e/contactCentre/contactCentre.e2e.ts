/*
 * Checks the contact centre in the browser: queues, profile lines, outside connections, the
 * dashboard and allowed origins. Each test signs a person in and enters through showContactCentre,
 * then works the forms by their labels. The server fixture refuses or holds chosen requests, and
 * its request log shows what was really sent, which the page alone cannot tell. Within a test the
 * order matters, since later steps use the queue, line or connection made earlier.
 */
import { expect } from "vitest";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { photo } from "../attaching/attachingPage.ts";
import { test } from "../harness/fixtures.ts";
import { chooseFromMenu } from "../spaces/spacePages.ts";
import { button, editRow, list, showContactCentre } from "./centrePages.ts";

/**
 * Saving a new queue makes folders and writes settings in separate requests. Refusing only this
 * one leaves the folders made while the form fails.
 */
const QUEUE_WRITE = "PATCH /v1/client-service/spaces/:id/queues/:folder";

test("a queue whose settings are refused keeps its form and its one folder, becomes a line and is deleted", async ({
  openPerson,
  server,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await showContactCentre(page);
  const queues = list(page, "Клиентские очереди");
  await button(page, "Создать очередь").click();
  // The text goes to the focused element, so the form must have put the focus in its name field on
  // opening.
  await page.keyboard.insertText("Вклады");
  await page.getByLabel("Папка для обработанных обращений").selectOption("Создать новую папку...");
  await page.getByLabel("Название папки для обработанных обращений").fill("Архив вкладов");
  // The zero is not kept: the saved row is later found by "SLA 60/600", with 60 in this place.
  await page.getByLabel("SLA первого ответа, мин").fill("0");
  server.faults.refuse(QUEUE_WRITE, { times: 1, message: "Очередь сейчас занята. Повторите позже." });
  await button(page, "Создать очередь").click();
  await page.getByText("Очередь сейчас занята").waitFor();
  await page.getByLabel("SLA обработки, мин").fill("600");
  // After the refusal the same form saves instead of creating, because its folder already exists.
  await button(page, "Сохранить очередь").click();
  const row = queues.getByRole("listitem").filter({ hasText: "SLA 60/600 мин" });
  await row.getByText("Архив: Архив вкладов").waitFor();
  // Two folders are needed, one for the queue and one for its archive. A second press that made
  // either of them again would bring this to three or more.
  expect(server.requests("POST /v1/spaces/:id/folders").length).toBe(2);

  await button(page, "Добавить линию").click();
  await page.getByLabel("Очередь", { exact: true }).selectOption("Вклады");
  await page.getByLabel("Описание в профиле").fill("Ставки и сроки");
  await button(page, "Добавить линию").click();
  const lines = list(page, "Линии обращений").getByRole("listitem");
  // Two lines were there before, and the new one joins at the end, which is why last() is read
  // next.
  await expect.poll(() => lines.count()).toBe(3);
  expect(await lines.last().textContent()).toContain("Ставки и сроки");
  // Once the form has gone and everything is saved, the rows stand still and can be moved.
  await page.getByLabel("Описание в профиле").waitFor({ state: "detached" });
  await lines.last().and(page.locator("[draggable=true]")).waitFor();
  // A hand moves on over the row. After a single move the browser may not yet know that it takes the drop.
  await lines.last().dragTo(lines.first(), { steps: 5 });
  await expect.poll(() => lines.first().textContent()).toContain("Вклады");
  await chooseFromMenu(page, "Действия линии Вклады", "Убрать из профиля");
  await expect.poll(() => lines.count()).toBe(2);

  await chooseFromMenu(page, "Действия очереди Вклады", "Удалить");
  await button(page, "Удалить").click();
  await row.waitFor({ state: "detached" });
  // Deleting the queue must also take its archive out of the list, and not leave it as an entry of
  // its own.
  expect(await queues.getByText("Архив вкладов").count()).toBe(0);
});

test("a connection gets its token once, and a web chat says what is wrong before anything is made", async ({
  openPerson,
  server,
}) => {
  const { page } = await openPerson(PEOPLE.marina);
  await showContactCentre(page);
  await button(page, "Создать подключение").click();
  await page.getByLabel("Провайдер").selectOption("CraftTalk");
  await page.getByLabel("Название", { exact: true }).fill("Чат приложения");
  await page.getByLabel("Webhook URL CraftTalk").fill("https://crafttalk.example/in");
  await page.getByLabel("Webhook token").fill("секрет");
  await page.getByLabel("Папка для новых обращений").selectOption("Поддержка");
  await button(page, "Создать подключение").click();
  const token = page.getByRole("button", { name: "Скопировать API-токен" });
  await token.waitFor();
  // The form stays open after saving, but the secret typed into it must no longer be readable
  // there.
  expect(await page.getByLabel("Webhook token").inputValue()).toBe("");
  await button(page, "Закрыть").click();
  await editRow(page, "Действия подключения Чат приложения");
  // count() does not wait. Waiting for this button first makes sure that the form is drawn, so
  // that a zero below means the token is really not offered again.
  await button(page, "Ротировать API-токен").waitFor();
  expect(await token.count()).toBe(0);

  await editRow(page, "Действия подключения Сайт банка");
  // An origin has no path, so "/chat" makes this one invalid.
  await page.getByRole("textbox", { name: "Разрешенные origins" }).fill("https://severbank.example/chat");
  await page.getByLabel("Папка для обработанных обращений").selectOption("Создать новую папку...");
  await page.getByLabel("Название нового архива").fill("Архив сайта");
  await button(page, "Сохранить подключение").click();
  await page.getByRole("alert").getByText("Некорректный origin").last().waitFor();
  // The new archive was already asked for in the form, yet no folder request may have gone out:
  // the origins have to be checked first, or a refused form would leave a stray folder behind.
  expect(server.requests("POST /v1/spaces/:id/folders")).toEqual([]);
  await page.getByRole("textbox", { name: "Разрешенные origins" }).fill("https://severbank.example, https://a.example");
  await button(page, "Сохранить подключение").click();
  const bridges = list(page, "Внешние подключения");
  await bridges.getByText("Origins: https://severbank.example, https://a.example").waitFor();
  await list(page, "Клиентские очереди").getByText("Архив: Архив сайта").waitFor();
});

test("a form takes choices while its folder is made; a new web chat gets its logo, and waits over a reload", async ({
  openPerson,
  server,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  const form = page.getByRole("form", { name: "Новое внешнее подключение" });
  const welcome = form.getByLabel("Заголовок");
  // Also used after the reload, when the form has to be opened and the provider chosen again
  // before the kept title can show.
  async function begin() {
    await showContactCentre(page);
    await button(page, "Создать подключение").click();
    await form.getByLabel("Провайдер").selectOption("Webchat");
  }
  await begin();
  await welcome.fill("Спросите банк");
  await page.reload();
  await begin();
  expect(await welcome.inputValue()).toBe("Спросите банк");

  const queue = form.getByLabel("Папка для новых обращений");
  const archive = form.getByLabel("Папка для обработанных обращений");
  await queue.selectOption("Создать новую папку...");
  await form.getByLabel("Название новой очереди").fill("Приложение");
  // Holding the request keeps the new folder unfinished while the archive is chosen. Once it is
  // let go, the form must select the new folder without putting the archive back to an earlier
  // value.
  const folder = server.faults.hold("POST /v1/spaces/:id/folders");
  await form.getByRole("button", { name: "Создать очередь" }).click();
  await folder.next();
  // Must come after next(), which waits for the request to arrive; otherwise the choice could be
  // made before the folder is under way.
  await archive.selectOption("Обработанные");
  folder.remove();
  await expect.poll(() => queue.locator("option:checked").textContent()).toBe("Приложение");
  expect(await archive.locator("option:checked").textContent()).toBe("Обработанные");

  await page.locator(".webChatLogo input").setInputFiles(photo("лого.jpg"));
  await form.getByText("загрузится после сохранения").waitFor();
  await form.getByRole("button", { name: "Создать подключение" }).click();
  await form.waitFor({ state: "detached" });
  // The picture was chosen before the connection existed, so it can be sent only after creation.
  // One request shows that it was neither lost nor sent twice.
  expect(server.requests("PUT /v1/spaces/:id/bridges/:bridge/photo")).toHaveLength(1);
});

test("the folder of a queue's archive is renamed here; from the rail it only leads here", async ({ openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await showContactCentre(page);
  await editRow(page, "Действия очереди Обработанные");
  await page.getByRole("dialog").getByLabel("Название").fill("Закрытые");
  await button(page, "Сохранить").click();
  await list(page, "Клиентские очереди").getByText("Архив для: Поддержка").waitFor();
  await page.locator(".railSpaceFolder", { hasText: "Закрытые" }).click({ button: "right" });
  await page.getByRole("menuitem", { name: "Настройки папки" }).click();
  await page.getByRole("dialog").getByText("Эта папка используется в контакт-центре").waitFor();
  // The dialog opened from the rail shows the name but does not let it be changed; the button in
  // it leads back to the contact centre.
  expect(await page.getByRole("dialog").getByLabel("Название").isDisabled()).toBe(true);
  await button(page, "Настройки контакт-центра").click();
  await list(page, "Клиентские очереди").getByText("Закрытые").first().waitFor();
});

test("an origin is allowed, switched off and removed, and the dashboard leads back to the contact centre", async ({
  openPerson,
  server,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await showContactCentre(page);
  await button(page, "Открыть дашборд").click();
  await page.getByRole("row", { name: /^Поддержка/ }).waitFor();
  // Set only after the first period has loaded, so that the refusal meets the change of period.
  server.faults.refuse("GET /v1/client-service/spaces/:id/queues/analytics", { times: 1 });
  await page.getByRole("tab", { name: "Предыдущий месяц" }).click();
  await button(page, "Повторить").waitFor();
  // The rows of the earlier period must go when the new one fails, or old figures would stand
  // under the new tab.
  expect(await page.getByRole("row").count()).toBe(0);
  await button(page, "Повторить").click();
  // Asks for three digits in a row after the name, so a row without such a figure does not count
  // as loaded.
  await page.getByRole("row", { name: /^Поддержка .*\d{3}/ }).waitFor();
  await button(page, "Назад к контакт-центру").click();
  await list(page, "Клиентские очереди").waitFor();

  await chooseFromMenu(page, "Дополнительные действия", "Встраивание (Embed)");
  // Refused for its path: "/cart" goes beyond the origin, and the same address without it is
  // accepted below.
  await page.getByLabel("Origin", { exact: true }).fill("https://shop.example/cart");
  await button(page, "Добавить origin").click();
  await page.getByText("Введите точный HTTPS origin").waitFor();
  await page.getByLabel("Origin", { exact: true }).fill("https://shop.example");
  await button(page, "Добавить origin").click();
  const row = list(page, "Разрешенные origins").getByRole("listitem").filter({ hasText: "https://shop.example" });
  await row.getByRole("button", { name: "Выключить" }).click();
  await row.getByText("Выключен").waitFor();
  await row.getByRole("button", { name: "Удалить" }).click();
  await row.waitFor({ state: "detached" });
});
