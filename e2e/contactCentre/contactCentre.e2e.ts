import { expect } from "vitest";
import type { ClientServiceQueue } from "../../client/records/clientService.ts";
import type { SpaceFolder } from "../../client/records/folder.ts";
import type { ServiceBridge } from "../../client/records/serviceBridge.ts";
import { QUEUES } from "../../platform/messenger/resources/clientService/sampleQueues.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../platform/messenger/sample/groupScripts.ts";
import { photo } from "../attaching/attachingPage.ts";
import { test } from "../harness/fixtures.ts";
import { chooseFromMenu, spacePage, spaceTab } from "../spaces/spacePages.ts";
import { button, editRow, list, showContactCentre } from "./centrePages.ts";

const QUEUE_WRITE = "PATCH /v1/client-service/spaces/:id/queues/:folder";

test("a queue whose settings are refused keeps its form and its one folder, becomes a line and is deleted", async ({
  openPerson,
  server,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await showContactCentre(page);
  const queues = list(page, "Клиентские очереди");
  // Its second half must not take the caret out of the field.
  await button(page, "Создать очередь").dblclick();
  await page.keyboard.insertText("Вклады");
  await page.getByLabel("Папка для обработанных обращений").selectOption("Создать новую папку...");
  await page.getByLabel("Название папки для обработанных обращений").fill("Архив вкладов");
  await page.getByLabel("SLA первого ответа, мин").fill("0");
  server.faults.refuse(QUEUE_WRITE, { times: 1, message: "Очередь сейчас занята. Повторите позже." });
  await button(page, "Создать очередь").click();
  await page.getByText("Очередь сейчас занята").waitFor();
  await page.getByLabel("SLA обработки, мин").fill("600");
  await button(page, "Сохранить очередь").click();
  const row = queues.getByRole("listitem").filter({ hasText: "SLA 60/600 мин" });
  await row.getByText("Архив: Архив вкладов").waitFor();
  expect(server.requests("POST /v1/spaces/:id/folders").length).toBe(2);

  await button(page, "Добавить линию").click();
  await page.getByLabel("Очередь", { exact: true }).selectOption("Вклады");
  await page.getByLabel("Описание в профиле").fill("Ставки и сроки");
  await button(page, "Добавить линию").click();
  const lines = list(page, "Линии обращений").getByRole("listitem");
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
  expect(await queues.getByText("Архив вкладов").count()).toBe(0);
});

test("a queue whose folder a colleague has deleted before it was whole can still be made", async ({
  openPerson,
  server,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await showContactCentre(page);
  await button(page, "Создать очередь").click();
  const form = page.getByRole("form", { name: "Новая клиентская очередь" });
  const save = () => form.locator("[type=submit]").click();
  await form.getByLabel("Название", { exact: true }).fill("Вклады");
  server.faults.refuse(QUEUE_WRITE, { times: 1, message: "Очередь сейчас занята. Повторите позже." });
  await save();
  await form.getByText("Очередь сейчас занята").waitFor();
  const folders = `/v1/spaces/${BANK_SPACE_ID}/folders`;
  const listed = await server.request<{ folders: SpaceFolder[] }>(PEOPLE.marina.id, `GET ${folders}`);
  const made = listed.folders.find(({ folder }) => folder.title === "Вклады");
  await server.request(PEOPLE.marina.id, `DELETE ${folders}/${made?.folder.id}`);
  await save();
  await form.getByText("Папка удалена").waitFor();
  await save();
  await list(page, "Клиентские очереди").getByText("Вклады").waitFor();
});

test("a line that a colleague adds or withdraws is neither written over nor shown again unasked", async ({
  openPerson,
  server,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  const queue = `/v1/client-service/spaces/${BANK_SPACE_ID}/queues/${QUEUES.mortgage.id}`;
  const lines = list(page, "Линии обращений");
  const title = page.getByLabel("Название в профиле");
  await showContactCentre(page);
  await button(page, "Добавить линию").click();
  await title.fill("Квартиры");
  await page.getByLabel("Очередь", { exact: true }).selectOption("Ипотека");
  expect(await title.inputValue()).toBe("Квартиры");
  await server.request(PEOPLE.marina.id, `PATCH ${queue}`, { public_enabled: true, public_title: "Рассрочка" });
  await lines.getByText("Рассрочка").waitFor();
  await button(page, "Добавить линию").click();
  await page.getByText("Эта очередь уже есть в профиле").waitFor();
  await button(page, "Отмена").click();

  await editRow(page, "Действия линии Рассрочка");
  await title.fill("Квартиры");
  await server.request(PEOPLE.marina.id, `PATCH ${queue}`, { public_enabled: false });
  await page.getByText("Эту линию убрали из профиля").waitFor();
  await button(page, "Сохранить линию").click();
  await lines.getByText("Квартиры").waitFor();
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
  expect(await page.getByLabel("Webhook token").inputValue()).toBe("");
  await button(page, "Закрыть").click();
  await editRow(page, "Действия подключения Чат приложения");
  await button(page, "Ротировать API-токен").waitFor();
  expect(await token.count()).toBe(0);

  // Whoever has left before the new one comes hears of it, and finds it in the form.
  const answers = server.faults.hold("POST /v1/spaces/:id/bridges/:bridge/rotate-token");
  await button(page, "Ротировать API-токен").click();
  const answer = await answers.next();
  await spaceTab(page, "Группы").click();
  answer.release();
  await page.getByText("Новый API-токен подключения «Чат приложения» ждёт в его форме").waitFor();
  await spaceTab(page, "Контакт-центр").click();
  await token.waitFor();
  await button(page, "Закрыть").click();

  await editRow(page, "Действия подключения Сайт банка");
  await page.getByRole("textbox", { name: "Разрешенные origins" }).fill("https://severbank.example/chat");
  await page.getByLabel("Папка для обработанных обращений").selectOption("Создать новую папку...");
  await page.getByLabel("Название нового архива").fill("Архив сайта");
  await button(page, "Сохранить подключение").click();
  await page.getByRole("alert").getByText("Некорректный origin").last().waitFor();
  expect(server.requests("POST /v1/spaces/:id/folders")).toEqual([]);
  await page.getByRole("textbox", { name: "Разрешенные origins" }).fill("https://severbank.example, https://a.example");
  await button(page, "Сохранить подключение").click();
  const bridges = list(page, "Внешние подключения");
  await bridges.getByText("Origins: https://severbank.example, https://a.example").waitFor();
  await list(page, "Клиентские очереди").getByText("Архив: Архив сайта").waitFor();
});

test("a form takes words and choices while its folder, or a change elsewhere on the page, is on its way", async ({
  openPerson,
  server,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await showContactCentre(page);
  await button(page, "Создать подключение").click();
  const form = page.getByRole("form", { name: "Новое внешнее подключение" });
  await spaceTab(page, "Участники").click();
  const role = server.faults.hold("PATCH /v1/spaces/:id/members/:member");
  await chooseFromMenu(page, `Действия участника ${PEOPLE.anna.name}`, "Назначить админом");
  await role.next();
  await spaceTab(page, "Контакт-центр").click();
  await form.getByLabel("Название", { exact: true }).fill("Чат приложения");
  role.remove();

  const queue = form.getByLabel("Папка для новых обращений");
  const archive = form.getByLabel("Папка для обработанных обращений");
  await queue.selectOption("Создать новую папку...");
  await form.getByLabel("Название новой очереди").fill("Приложение");
  const folder = server.faults.hold("POST /v1/spaces/:id/folders");
  await form.getByRole("button", { name: "Создать очередь" }).click();
  await folder.next();
  await archive.selectOption("Обработанные");
  folder.remove();
  await expect.poll(() => queue.locator("option:checked").textContent()).toBe("Приложение");
  expect(await archive.locator("option:checked").textContent()).toBe("Обработанные");

  // With its logo, the form outlives the page.
  await form.getByLabel("Провайдер").selectOption("Webchat");
  await page.locator(".webChatLogo input").setInputFiles(photo("лого.jpg"));
  await form.getByText("загрузится после сохранения").waitFor();
  await page.reload();
  await showContactCentre(page);
  await button(page, "Создать подключение").click();
  await form.getByText("загрузится после сохранения").waitFor();
  await form.getByRole("button", { name: "Создать подключение" }).click();
  await form.waitFor({ state: "detached" });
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
  expect(await page.getByRole("dialog").getByLabel("Название").isDisabled()).toBe(true);
  await button(page, "Настройки контакт-центра").click();
  await list(page, "Клиентские очереди").getByText("Закрытые").first().waitFor();
});

test("two managers keep each other's changes of one connection, of the profile, of one line and of one queue", async ({
  openPerson,
  server,
}) => {
  const newcomer = PEOPLE.sergey;
  await server.request(PEOPLE.marina.id, `DELETE /v1/spaces/${BANK_SPACE_ID}/members/${newcomer.id}`);
  const { page } = await openPerson(PEOPLE.pavel);
  await showContactCentre(page);
  const bridges = `/v1/spaces/${BANK_SPACE_ID}/bridges`;
  const site = async () =>
    (await server.request<{ bridges: ServiceBridge[] }>(PEOPLE.marina.id, `GET ${bridges}`)).bridges.find(
      ({ provider }) => provider === "webchat",
    );
  const before = await site();
  const change = (body: object) => server.request(PEOPLE.marina.id, `PATCH ${bridges}/${before?.id}`, { ...body });
  const form = page.getByRole("form", { name: "Внешнее подключение" });
  const title = form.getByLabel("Название", { exact: true });
  await editRow(page, "Действия подключения Сайт банка");
  await title.fill("Сайт Павла");
  await change({ config: { ...before?.config, welcome_text: "Добрый день!" } });
  await change({ title: "Сайт Марины" });
  await button(page, "Сохранить подключение").click();
  await form.getByText("Пока вы редактировали, это изменили.").waitFor();
  expect(await title.inputValue()).toBe("Сайт Павла");
  const queues = `/v1/client-service/spaces/${BANK_SPACE_ID}/queues`;
  const late = server.faults.hold("GET /v1/client-service/spaces/:id/queues", { times: 1 });
  const otherArchive = { resolved_archive_folder_id: QUEUES.acquiring.id };
  await server.request(PEOPLE.marina.id, `PATCH ${queues}/${before?.default_space_folder_id}`, otherArchive);
  await late.next();
  await button(page, "Сохранить подключение").click();
  await form.waitFor({ state: "detached" });
  late.remove();
  expect(await site()).toMatchObject({ title: "Сайт Павла", config: { welcome_text: "Добрый день!" } });
  expect((await server.request<{ queues: object[] }>(PEOPLE.marina.id, `GET ${queues}`)).queues).toContainEqual(
    expect.objectContaining({ space_folder_id: before?.default_space_folder_id, ...otherArchive }),
  );

  await page.getByLabel("Описание для внешних пользователей").fill("Круглосуточно");
  const space = `/v1/spaces/${BANK_SPACE_ID}`;
  const unheard = server.faults.hold("GET /v1/spaces/:id", { times: 1 });
  await server.request(PEOPLE.marina.id, `PATCH ${space}`, { title: "Банк Север", description: "По будням" });
  await unheard.next();
  await button(page, "Сохранить профиль").click();
  unheard.remove();
  const profile = page.getByRole("form", { name: "Публичный профиль" });
  await profile.getByText("Пока вы редактировали, это изменили.").waitFor();
  await button(page, "Сохранить профиль").click();
  await profile.getByText("Пока вы редактировали, это изменили.").waitFor({ state: "detached" });
  await spacePage(page).getByRole("heading", { name: "Банк Север" }).waitFor();

  const line = page.getByRole("form", { name: "Линия обращений" });
  await editRow(page, "Действия линии Поддержка");
  await line.getByLabel("Описание в профиле").fill("Всё о картах");
  const later = server.faults.hold("GET /v1/client-service/spaces/:id/queues", { times: 1 });
  const theirs = { public_title: "Карты", public_description: "Карты и счета" };
  await server.request(PEOPLE.marina.id, `PATCH ${queues}/${QUEUES.support.id}`, theirs);
  await later.next();
  await button(page, "Сохранить линию").click();
  later.remove();
  await line.getByText("Пока вы редактировали, это изменили.").waitFor();
  await button(page, "Сохранить линию").click();
  await list(page, "Линии обращений").getByText("Всё о картах").waitFor();
  await button(page, "Действия линии Карты").waitFor();

  await editRow(page, "Действия очереди Ипотека");
  await page.getByLabel("SLA обработки, мин").fill("77");
  await server.request(PEOPLE.marina.id, `PATCH ${queues}/${QUEUES.mortgage.id}`, { sla_first_response_minutes: 5 });
  await expect.poll(() => page.getByLabel("SLA первого ответа, мин").inputValue()).toBe("5");
  await button(page, "Сохранить очередь").click();
  await list(page, "Клиентские очереди").getByText("SLA 5/77 мин").waitFor();

  server.sockets.refuse();
  server.sockets.cut();
  await editRow(page, "Действия очереди Ипотека");
  await page.getByLabel("SLA обработки, мин").fill("88");
  await server.request(PEOPLE.marina.id, `POST ${space}/members`, { user_ids: [newcomer.id] });
  await server.request(PEOPLE.marina.id, `PATCH ${queues}/${QUEUES.mortgage.id}`, { team_member_ids: [newcomer.id] });
  await button(page, "Сохранить очередь").click();
  await list(page, "Клиентские очереди").getByText("SLA 5/88 мин").waitFor();
  const { queues: saved } = await server.request<{ queues: ClientServiceQueue[] }>(PEOPLE.marina.id, `GET ${queues}`);
  expect(saved.find(({ space_folder_id: id }) => id === QUEUES.mortgage.id)?.team_member_ids).toEqual([newcomer.id]);
});

test("an origin is allowed, switched off and removed, and the dashboard leads back to the contact centre", async ({
  openPerson,
  server,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await showContactCentre(page);
  await button(page, "Открыть дашборд").click();
  await page.getByRole("row", { name: /^Поддержка/ }).waitFor();
  server.faults.refuse("GET /v1/client-service/spaces/:id/queues/analytics", { times: 1 });
  await page.getByRole("tab", { name: "Предыдущий месяц" }).click();
  await button(page, "Повторить").waitFor();
  expect(await page.getByRole("row").count()).toBe(0);
  await button(page, "Повторить").click();
  await page.getByRole("row", { name: /^Поддержка .*\d{3}/ }).waitFor();
  await button(page, "Назад к контакт-центру").click();
  await list(page, "Клиентские очереди").waitFor();

  await chooseFromMenu(page, "Дополнительные действия", "Встраивание (Embed)");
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
