import type { Page } from "playwright";
import { expect } from "vitest";
import type { ConversationMemo } from "../../client/records/memo.ts";
import { DIGEST_CHANNEL } from "../../platform/messenger/resources/discussions/sampleDiscussions.ts";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { bubbles, chatRow, openChat } from "../harness/chatPage.ts";
import { test as flowTest } from "../harness/fixtures.ts";

const { pavel, marina, olga } = PEOPLE;
const MEMO = `/v1/conversations/${CHATS.launch.id}/memo`;
const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name });
const item = (page: Page, name: string) => page.getByRole("menuitem", { name, exact: true });

const test = flowTest.extend({ serverOptions: { answerPace: 0.2 } });

test("messages go into the memo, tasks are ticked, and a link leads back", async ({ server, openPerson }) => {
  server.post(marina.id, CHATS.launch.id, "Коллеги, заказать конверты #сбой");
  server.post(marina.id, CHATS.launch.id, "Пластик может задержаться");
  const { page } = await openPerson(pavel);
  await openChat(page, CHATS.launch.title);
  await button(page, /открытых задач: 3/).waitFor();

  await bubbles(page, "Пластик может").locator(".bubble").click({ button: "right" });
  await item(page, "Добавить в заметки").click();
  await item(page, "Новый раздел…").click();
  await page.getByLabel("Название раздела").fill("Риски ".repeat(30));
  await page.keyboard.press("Enter");
  await page.getByText("не длиннее 120 символов").waitFor();
  await page.getByLabel("Название раздела").fill("Риски");
  await page.keyboard.press("Enter");

  await bubbles(page, "заказать конверты").locator(".bubble").click({ button: "right" });
  await item(page, "Выбрать").click();
  await page.getByRole("group", { name: "Выбранные сообщения" }).getByRole("button", { name: "План" }).click();
  await button(page, "Готово").waitFor({ state: "detached" });
  // From here on only the polls tell what has become of an operation.
  server.sockets.refuse();
  server.sockets.cut();
  await button(page, /^Открыть заметки чата/).click();
  await page.getByRole("alert").getByRole("button", { name: "Повторить" }).click();
  await page.getByRole("checkbox", { name: /^Заказать конверты/ }).waitFor();
  for (const name of [/Обзвонить/, /чистовой макет/]) await page.getByRole("checkbox", { name }).click();
  await expect.poll(() => page.getByRole("checkbox", { checked: true }).count()).toBe(4);

  await page.locator(".memoSection", { hasText: "Риски" }).getByRole("link").click();
  await page.locator("[data-highlighted]").getByText("Пластик может").waitFor();
  await button(page, /открытых задач: 2/).waitFor();
});

test("of two who edit one memo, the later is told and loses nothing", async ({ server, openPerson }) => {
  const stored = async () => (await server.request<ConversationMemo>(marina.id, `GET ${MEMO}`)).markdown;
  const { page } = await openPerson(pavel);
  await openChat(page, CHATS.launch.title);
  await button(page, /^Открыть заметки чата/).click();
  await page.getByRole("radio", { name: "Редактировать" }).click();
  const text = page.getByRole("textbox", { name: "Заметки чата" });
  await text.fill("# Факты\nОт Павла");
  await button(page, "Назад к чату").click();
  await server.request(marina.id, `PUT ${MEMO}`, { markdown: "# Факты\nОт Марины", base_revision: 0 });
  await expect.poll(stored).toContain("От Марины");
  await page.reload();
  await openChat(page, CHATS.launch.title);

  await button(page, /^Открыть заметки чата/).click();
  await button(page, "Оставить мои").waitFor();
  expect([await text.inputValue(), await stored()]).toEqual(["# Факты\nОт Павла", "# Факты\nОт Марины"]);
  await button(page, "Оставить мои").click();
  await page.getByRole("article").getByText("От Павла").waitFor();
  expect(await stored()).toBe("# Факты\nОт Павла");

  // What is saved behind the chat does not come back as an edit.
  await page.getByRole("radio", { name: "Редактировать" }).click();
  await text.fill("# Факты\nОт обоих");
  server.faults.delay(`GET ${MEMO}`, 1000);
  await button(page, /^Сохранить/).click();
  await button(page, "Назад к чату").click();
  await expect.poll(() => page.evaluate(() => Object.keys(sessionStorage).join())).not.toContain(":chat-notes:");
});

test("a channel's subscriber reads its memo and is offered no change", async ({ server, openPerson }) => {
  const save = { markdown: "# План\n- [ ] Выпуск к пятнице", base_revision: 0 };
  await server.request(pavel.id, `PUT /v1/conversations/${DIGEST_CHANNEL.id}/memo`, save);
  const { page } = await openPerson(olga);
  await chatRow(page, DIGEST_CHANNEL.title).click();
  await page.locator("[data-message-id] .bubble").last().click({ button: "right" });
  await page.getByRole("menuitem").first().waitFor();
  expect(await page.getByRole("menuitem", { name: "Добавить в заметки" }).count()).toBe(0);
  await page.keyboard.press("Escape");

  await button(page, /открытых задач: 1/).click();
  expect(await page.getByRole("checkbox", { name: "Выпуск к пятнице" }).isDisabled()).toBe(true);
  expect(await page.getByRole("radio", { name: "Редактировать" }).count()).toBe(0);
});
