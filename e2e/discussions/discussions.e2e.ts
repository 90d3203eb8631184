import type { Page } from "playwright";
import { expect } from "vitest";
import {
  BRANCHES_GROUP,
  DIGEST_CHANNEL,
  SAMPLE_THREADS,
} from "../../platform/messenger/resources/discussions/sampleDiscussions.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { bubbles, chatRow, field, openChat, write } from "../harness/chatPage.ts";
import { test } from "../harness/desktop.ts";

const { pavel, aliya, olga } = PEOPLE;
const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const item = (page: Page, name: string) => page.getByRole("menuitem", { name, exact: true });
const postCard = (page: Page) => page.getByRole("complementary", { name: "Исходная публикация" });
const highlighted = (page: Page, text: string) => bubbles(page, text).and(page.locator("[data-highlighted]"));
const titleField = (page: Page) => page.getByRole("textbox", { name: "Название ветки" });

test("a reader's view counts; she comments with a file and comes back to the very row", async ({
  server,
  openPerson,
}) => {
  for (let number = 1; number <= 30; number++) server.post(pavel.id, DIGEST_CHANNEL.id, `Выпуск ${number}.`);
  await server.request(olga.id, `POST /v1/conversations/${DIGEST_CHANNEL.id}/read`);
  const { page } = await openPerson(olga);
  await chatRow(page, DIGEST_CHANNEL.title).click();
  await bubbles(page, "Выпуск 30.").getByRole("img", { name: "Просмотры: 1" }).waitFor();
  expect(server.messages(DIGEST_CHANNEL.id).at(-20)?.viewedAt).toBeUndefined();

  const post = bubbles(page, "Выпуск 15.");
  const top = async () => Math.round((await post.boundingBox())?.y ?? 0);
  await post.evaluate((row) => row.scrollIntoView({ block: "start" }));
  await post.getByRole("img", { name: "Просмотры: 1" }).waitFor();
  const before = await top();
  await post.getByRole("button", { name: "Коммент" }).click();
  await postCard(page).getByText("Выпуск 15.").waitFor();
  const choosing = page.waitForEvent("filechooser");
  await button(page, "Вложения").click();
  await item(page, "Файл").click();
  await (await choosing).setFiles({ name: "смета.txt", mimeType: "text/plain", buffer: Buffer.from("100") });
  await page.locator(".composer").getByText("смета.txt").waitFor();
  await field(page).click();
  await page.keyboard.insertText("Смета ");
  // A look at another section leaves the caret where it is.
  await page.getByRole("tab", { name: "Каналы" }).click();
  await write(page, "готова");
  await expect
    .poll(() => server.messages(DIGEST_CHANNEL.id).at(-16)?.comments?.messages[0])
    .toMatchObject({ body: "Смета готова", attachments: [{ name: "смета.txt" }] });

  await page.goBack();
  await post.getByRole("button", { name: "Комментарии · 1" }).waitFor();
  await expect.poll(top).toBe(before);
  await page.goForward();
  await bubbles(page, "Смета готова").waitFor();
  await button(page, "Назад к публикации").click();
  await highlighted(page, "Выпуск 15.").waitFor();
  await expect.poll(top).toBe(before);
});

test("a thread is started, renamed, and can be kept to its own section", async ({ server, openPerson }) => {
  await server.request(pavel.id, "PUT /v1/profile/me", { hide_threads_from_chat_lists: true });
  const { page } = await openPerson(pavel);
  await openChat(page, BRANCHES_GROUP.title);
  await bubbles(page, "Банкомат в Пскове").locator(".bubble").click({ button: "right" });
  await item(page, "Создать ветку обсуждения").click();
  server.faults.drop("POST /v1/conversations/:id/messages/:message/discussion", { lose: "answer", times: 1 });
  const dialog = page.getByRole("dialog");
  await titleField(page).fill("  Банкоматы ");
  await page.keyboard.press("Enter");
  await dialog.getByText("Нет связи с сервером").waitFor();
  // Keys pressed while a form saves are held until the next frame.
  await page.evaluate(() => new Promise(requestAnimationFrame));
  await page.keyboard.press("Enter");
  await bubbles(page, "Заголовок: Банкоматы").waitFor();

  await button(page, "Действия чата").click();
  await item(page, "Изменить название ветки").click();
  await titleField(page).fill("Банкоматы Пскова");
  await page.keyboard.press("Enter");
  await page.getByRole("heading", { name: "Банкоматы Пскова" }).waitFor();
  expect(await chatRow(page, "Банкоматы").count()).toBe(0);

  await page.getByRole("tab", { name: "Треды" }).click();
  await chatRow(page, "Банкоматы Пскова").waitFor();
  await openChat(page, SAMPLE_THREADS.training);
  await postCard(page).getByRole("button", { name: "Посмотреть сообщение в группе" }).click();
  await highlighted(page, "Кассиров нужно обучить").waitFor();
  expect(await page.locator(".chatRow").count()).toBe(3);
});

test("a mention, a search hit and a copied link all lead to their comment", async ({ openPerson }) => {
  const { page } = await openPerson(pavel, { permissions: ["clipboard-read", "clipboard-write"] });
  await openChat(page, DIGEST_CHANNEL.title);
  const mentions = button(page, "Упоминания в комментариях · 1");
  await mentions.click();
  await highlighted(page, "если тираж назовём").waitFor();
  await bubbles(page, "В Мурманске точно").locator(".bubble").click({ button: "right" });
  await item(page, "Копировать ссылку на сообщение").click();
  await page.getByText("Ссылка на сообщение скопирована.").waitFor();
  const link = new URL(await page.evaluate(() => navigator.clipboard.readText()));
  await button(page, "Назад к публикации").click();
  await highlighted(page, "Выбираем подарок").waitFor();
  await mentions.waitFor({ state: "detached" });

  // "второе окно" in the other keyboard layout.
  await page.getByRole("searchbox", { name: "Поиск по чатам" }).fill("dnjhjt jryj");
  await page.getByRole("region", { name: "Сообщения" }).getByText(aliya.name).click();
  await highlighted(page, "Просим второе окно").waitFor();

  await page.goto(`/${link.search}`);
  await highlighted(page, "В Мурманске точно").waitFor();
  await postCard(page).getByRole("button", { name: "👍 4" }).click();
  await highlighted(page, "Выбираем подарок").waitFor();
});

test("talk in a channel that was a group is moved under its post", async ({ server, openPerson }) => {
  server.post(olga.id, BRANCHES_GROUP.id, "Наконец-то");
  await server.request(aliya.id, `POST /v1/conversations/${BRANCHES_GROUP.id}/channel/convert`);
  const { page } = await openPerson(aliya);
  await openChat(page, BRANCHES_GROUP.title);
  await bubbles(page, "Наконец-то").locator(".bubbleText").click({ button: "right" });
  await item(page, "Выбрать").click();
  await button(page, "Перенести в обсуждение").click();
  server.faults.drop("POST /v1/conversations/:id/messages/move-to-discussion", { lose: "answer", times: 1 });
  await button(page, "Перенести").click();
  await page.getByText("Нет связи с сервером").waitFor();
  const posts = page.getByLabel("Публикация для обсуждения");
  await button(page, "Перенести").click();
  await posts.waitFor({ state: "detached" });
  await bubbles(page, "Наконец-то").waitFor({ state: "detached" });
  await button(page, "Комментарии · 1").click();
  await postCard(page).getByText("Банкомат в Пскове").waitFor();
  await bubbles(page, "Наконец-то").waitFor();
});

test("only a mention in comments notifies, and its click opens that comment", async ({ server, openDesktop }) => {
  const { app, main } = await openDesktop(pavel);
  await app.controls.minimizeWindow(main.id);
  const commentsId = server.messages(DIGEST_CHANNEL.id)[0]?.comments?.id ?? "";
  server.post(olga.id, commentsId, "Просто замечание");
  server.post(olga.id, commentsId, "@Павел нужен ответ", { mentionIds: [pavel.id] });
  await expect
    .poll(app.controls.notifications)
    .toEqual([{ title: "Упоминание в комментариях", body: "@Павел нужен ответ" }]);
  await app.controls.clickNotification(0);
  await highlighted(main.page, "нужен ответ").waitFor();
});
