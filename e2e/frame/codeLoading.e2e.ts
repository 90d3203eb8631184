import type { Page } from "playwright";
import { expect } from "vitest";
import { DIGEST_CHANNEL } from "../../platform/messenger/resources/discussions/sampleDiscussions.ts";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { bubbles, chatRow, field, openChat, write } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";
import { button, settle, showChat } from "../harness/screen.ts";
import { pick, textFile } from "../attaching/attachingPage.ts";

test("code that could not be fetched comes at the next try, with its styles and without a reload", async ({
  openPerson,
}) => {
  const { page, context } = await openPerson(PEOPLE.pavel);
  await chatRow(page, CHATS.launch.title).waitFor();
  await context.setOffline(true);
  await button(page, "Открыть профиль").click();
  await page.getByText("Не удалось открыть экран").waitFor();

  await context.setOffline(false);
  await button(page, /^Повторить$/).click();
  const looksOf = async (shown: Page) => {
    const rows = shown.getByRole("navigation", { name: "Настройки профиля" }).getByRole("button");
    await rows.first().waitFor();
    await settle(shown);
    return rows.evaluateAll((all) => all.map((row) => row.getBoundingClientRect().toJSON()));
  };
  const recovered = await looksOf(page);
  await page.reload();
  await button(page, "Открыть профиль").click();
  expect(recovered).toEqual(await looksOf(page));
});

test("an action whose code cannot be fetched says so, and works at the next try", async ({ openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await page.route("**/assets/safetyActions*", (route) => route.abort());
  await showChat(page, CHATS.pavelMarina.title);
  await button(page, `Открыть данные: ${PEOPLE.marina.name}`).click();
  async function block() {
    await button(page, "Другие действия с контактом").click();
    await page.getByRole("menuitem", { name: "Заблокировать" }).click();
  }
  await block();
  await page.getByText("Не удалось выполнить действие").waitFor();

  await page.unrouteAll();
  await block();
  await page.getByText(`Заблокировать ${PEOPLE.marina.name}?`).waitFor();
});

test("a press means what it was made on, whatever one does until its code has come", async ({ server, openPerson }) => {
  const { id, title } = CHATS.pavelMarina;
  const lastMessage = () => server.messages(id).at(-1);
  server.post(PEOPLE.pavel.id, id, "Опечатка");
  const { page } = await openPerson(PEOPLE.pavel);
  await openChat(page, title);
  await page.locator(".bubble", { hasText: "Опечатка" }).click({ button: "right" });
  const deletion = page.getByRole("menuitem", { name: "Удалить у всех" });
  await deletion.waitFor();
  const loading = Promise.withResolvers<void>();
  await page.route("**/assets/messageActions*", (route) => loading.promise.then(() => route.continue()));
  await deletion.click();
  await openChat(page, CHATS.launch.title);
  loading.resolve();
  await expect.poll(() => lastMessage()?.body).not.toBe("Опечатка");

  await openChat(page, title);
  await page.keyboard.type("Готово");
  await pick(page, "Файл", [textFile("Лишний.txt")]);
  const removal = button(page, "Убрать Лишний.txt");
  await removal.waitFor();
  await openChat(page, CHATS.launch.title);
  await page.reload();
  await openChat(page, title);
  await removal.waitFor();
  await page.route("**/assets/*.js", (route) => route.abort());
  await removal.click();
  await field(page).press("Enter");
  await expect.poll(lastMessage).toMatchObject({ body: "Готово", attachments: [] });
});

test.for([
  [
    "a poll",
    "PollComposerDialog",
    async (page: Page) => {
      await button(page, "Вложения").click();
      await page.getByRole("menuitem", { name: "Опрос" }).click();
    },
    "Вопрос",
  ],
  ["the emoji", "EmojiPanel", (page: Page) => button(page, "Эмодзи и стикеры").click(), "Поиск эмодзи"],
  ["the AI editor", "DraftAiEditor", (page: Page) => button(page, "Создать пост с ИИ").click(), "Ваш запрос"],
] as const)(
  "what is typed before %s has opened goes there, and not to the chat",
  async ([, chunk, press, label], { server, openPerson }) => {
    const { id, title } = DIGEST_CHANNEL;
    const { page } = await openPerson(PEOPLE.pavel);
    const loading = Promise.withResolvers<void>();
    await page.route(`**/assets/${chunk}*`, (route) => loading.promise.then(() => route.continue()));
    await page.reload();
    await openChat(page, title);
    const count = server.messages(id).length;
    await press(page);
    await write(page, "сердце");
    loading.resolve();
    await expect.poll(() => page.getByLabel(label, { exact: true }).inputValue()).toBe("сердце");
    expect([await field(page).last().textContent(), server.messages(id).length]).toEqual(["", count]);
  },
);

test("what is typed right after a press is not sent to the chat that one has left", async ({ server, openPerson }) => {
  const left = [DIGEST_CHANNEL, CHATS.launch];
  const sent = () => left.map(({ id }) => server.messages(id).length);
  const before = sent();
  const { page } = await openPerson(PEOPLE.pavel);
  await openChat(page, DIGEST_CHANNEL.title);
  const comment = button(page, /^Коммент/).last();
  await comment.waitFor();
  await openChat(page, CHATS.launch.title);
  await page.locator("[data-message-id] .bubble").last().click({ button: "right" });
  await page.getByRole("menuitem", { name: "Переслать" }).click();
  const target = page.getByRole("dialog").getByText(PEOPLE.timur.name);
  await target.waitFor();
  await page.route("**/assets/*.js", () => {});
  await target.click();
  await write(page, "Глянь");
  await page.getByRole("heading", { name: PEOPLE.timur.name }).waitFor();
  await bubbles(page, "Глянь").waitFor();

  await openChat(page, DIGEST_CHANNEL.title);
  await comment.click();
  await write(page, "Согласен");
  await page.getByRole("heading", { name: /^Комментарии/ }).waitFor();
  expect(sent()).toEqual(before);
});
