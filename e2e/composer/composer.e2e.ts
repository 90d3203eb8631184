import type { Locator } from "playwright";
import { describe, expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { signInThroughForm } from "../harness/browser.ts";
import { bubbles, chatRow, field, fieldText, openChat, resendButton, signOut, write } from "../harness/chatPage.ts";
import { create } from "../groups/groupPages.ts";
import { test } from "../harness/fixtures.ts";

const SEND = "POST /v1/conversations/:id/messages";
const EDIT = "PATCH /v1/conversations/:id/messages/:messageId";
const TYPING = "POST /v1/conversations/:id/typing";
const DIRECT = CHATS.pavelMarina;

test("a reply with a mention is sent, then edited from the keyboard", async ({ server, openPerson }) => {
  const question = server.post(PEOPLE.marina.id, CHATS.launch.id, "Кто соберёт цифры?");
  const { page } = await openPerson(PEOPLE.pavel);
  await openChat(page, CHATS.launch.title);
  await bubbles(page, "Кто соберёт цифры?").getByText("Кто соберёт цифры?").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Ответить" }).click();
  await page.locator(".composerRichInput:focus").waitFor();

  await page.keyboard.type("Я, @Мар");
  await expect.poll(() => page.getByRole("option").count()).toBe(1);
  await page.keyboard.press("Enter");
  await expect.poll(() => server.requests(TYPING).map(({ body }) => body)).toContainEqual({ active: true });
  await write(page, "сделаю");
  await expect.poll(() => server.requests(TYPING).at(-1)?.body).toEqual({ active: false });
  const mentions = [
    { user_id: PEOPLE.marina.id, label: PEOPLE.marina.name, start: 3, end: 4 + PEOPLE.marina.name.length },
  ];
  await expect
    .poll(() => server.requests(SEND).map(({ body }) => body))
    .toMatchObject([{ body: `Я, @${PEOPLE.marina.name} сделаю`, reply_to_message_id: question.id, mentions }]);
  await page.locator("[data-message-id^=local-]").waitFor({ state: "detached" });

  const refusal = server.faults.refuse(EDIT, { status: 400, message: "Правка не принята" });
  await page.keyboard.press("ArrowUp");
  await page.getByText("Редактирование сообщения").waitFor();
  await write(page, " к трём");
  await page.getByText("Правка не принята").waitFor();
  await fieldText(page).toBe(`Я, @${PEOPLE.marina.name} сделаю к трём`);

  refusal.remove();
  await page.keyboard.press("Enter");
  await bubbles(page, "сделаю к трём").waitFor();
  await fieldText(page).toBe("");
  expect(server.messages(CHATS.launch.id).at(-1)).toMatchObject({ mentions: [{ userId: PEOPLE.marina.id }] });
});

describe("a send that fails", () => {
  test.for(["Enter", "the message's button", "Enter after a reload"])(
    "comes back after a refusal, and goes out once by %s",
    async (way, { server, openPerson }) => {
      const { page } = await openPerson(PEOPLE.pavel);
      await openChat(page, DIRECT.title);
      const refusal = server.faults.refuse(SEND, { status: 400 });
      await write(page, "Не принято");
      await resendButton(page).waitFor();
      await fieldText(page).toBe("Не принято");
      refusal.remove();

      if (way === "Enter after a reload") {
        await page.reload();
        await openChat(page, DIRECT.title);
        await resendButton(page).waitFor();
      }
      if (way === "the message's button") await resendButton(page).click();
      else await page.keyboard.press("Enter");

      await expect.poll(() => server.messages(DIRECT.id).filter(({ body }) => body === "Не принято")).toHaveLength(1);
      await page.locator("[data-message-id^=local-]").waitFor({ state: "detached" });
      expect(await bubbles(page, "Не принято").count()).toBe(1);
      await fieldText(page).toBe("");
    },
  );

  test("leaves the composer again when it turns out to have arrived", async ({ server, openPerson }) => {
    const { page } = await openPerson(PEOPLE.pavel);
    await openChat(page, DIRECT.title);
    server.sockets.refuse();
    server.sockets.cut();
    server.faults.drop(SEND, { lose: "answer" });
    const history = server.faults.hold("GET /v1/conversations/:id/messages");
    await write(page, "Ответ потерялся");
    await resendButton(page).waitFor();

    history.remove();
    await resendButton(page).waitFor({ state: "detached" });
    await fieldText(page).toBe("");
    expect(await bubbles(page, "Ответ потерялся").count()).toBe(1);
  });

  test("does not overwrite what was typed since", async ({ server, openPerson }) => {
    const { page } = await openPerson(PEOPLE.pavel);
    await openChat(page, DIRECT.title);
    server.faults.drop(SEND);
    const failure = server.faults.hold(SEND);
    await write(page, "Первое");
    await page.keyboard.insertText("Второе");
    failure.remove();
    await resendButton(page).waitFor();
    await fieldText(page).toBe("Второе");
  });
});

test("a draft stays with its chat, outlives a reload, and goes with the sign-out", async ({ openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await openChat(page, DIRECT.title);
  await page.keyboard.type("**Важно** для Марины");
  await openChat(page, CHATS.launch.title);
  await fieldText(page).toBe("");
  await page.keyboard.insertText("В последний миг");
  await page.reload();

  await chatRow(page, CHATS.launch.title).getByText("Черновик: В последний миг").waitFor();
  await openChat(page, DIRECT.title);
  await field(page).locator("strong", { hasText: "Важно" }).waitFor();
  await page.keyboard.insertText("!");
  await fieldText(page).toBe("Важно для Марины!");

  await signOut(page, "Не отправлено: 2 черновика. Выйти и удалить?");
  await signInThroughForm(page, PEOPLE.pavel.phone);
  await openChat(page, DIRECT.title);
  await fieldText(page).toBe("");
  expect(await page.getByText("Черновик:").count()).toBe(0);
});

test("a draft that the device refuses stays in the field, says so, and is saved by a retry", async ({ openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await openChat(page, DIRECT.title);
  const mendStorage = await page.evaluateHandle(() => {
    const { put } = IDBObjectStore.prototype;
    IDBObjectStore.prototype.put = () => {
      throw new DOMException("Full", "QuotaExceededError");
    };
    return () => void (IDBObjectStore.prototype.put = put);
  });
  await page.keyboard.insertText("Не потеряй");
  const warning = page.locator(".composerNotices .banner", { hasText: "Не удалось сохранить черновик на устройстве" });
  await warning.waitFor();
  await fieldText(page).toBe("Не потеряй");

  await mendStorage.evaluate((mend) => mend());
  await warning.getByRole("button", { name: "Повторить" }).click();
  await warning.waitFor({ state: "detached" });
  await page.reload();
  await chatRow(page, DIRECT.title).getByText("Черновик: Не потеряй").waitFor();
});

test("Escape takes a reply back; neither it, nor a reaction, nor a press on a message takes the words", async ({
  openPerson,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await openChat(page, DIRECT.title);
  await page.locator(".bubble").last().click({ button: "right" });
  await page.getByRole("menuitem", { name: "Ответить" }).click();
  await page.locator(".composerRichInput:focus").waitFor();
  await page.keyboard.type("Да");
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "Отменить ответ" }).waitFor({ state: "detached" });
  await page.keyboard.press("Escape");
  await page.locator(".bubble").last().click({ button: "right" });
  await page.getByRole("menuitemcheckbox", { name: /😮/ }).click();
  await page.getByRole("menuitemcheckbox", { name: /😮/ }).waitFor({ state: "detached" });
  await page.keyboard.type(", уже");
  await page.locator('[data-reaction="😮"]').click();
  await page.keyboard.type(", иду");
  await fieldText(page).toBe("Да, уже, иду");
  await page.locator(".bubble").last().click();
  await page.keyboard.type(" OK");
  await fieldText(page).toBe("Да, уже, иду OK");
  await page.getByRole("tab", { name: "Личные" }).click();
  await page.keyboard.type(", see");
  await page.getByRole("button", { name: "Вложения", exact: true }).click();
  await page.getByRole("menuitem", { name: "Файл", exact: true }).waitFor();
  await page.keyboard.press("Escape");
  await page.keyboard.type(" you");
  await page.locator(".bubble").last().click();
  await page.keyboard.press("Enter");
  await bubbles(page, "Да, уже, иду OK, see you").waitFor();
  await fieldText(page).toBe("");
});

test("what is typed before the editor has arrived is kept, with the focus", async ({ openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel, { path: "about:blank" });
  const { promise: typed, resolve } = Promise.withResolvers<void>();
  await page.route("**/RichComposer*.js", (route) => typed.then(() => route.continue()));
  await page.goto("/");
  await chatRow(page, DIRECT.title).click();
  await page.locator("textarea:focus").waitFor();
  const place = await page.locator(".composer").boundingBox();
  await page.keyboard.type("Рано");

  resolve();
  await page.locator(".composerRichInput:focus").waitFor();
  await page.keyboard.type(" начал");
  await fieldText(page).toBe("Рано начал");
  expect(await page.locator(".composer").boundingBox()).toEqual(place);
});

test("what is written to a colleague before the server has made the chat goes there, and to nobody else", async ({
  server,
  openPerson,
}) => {
  const request = "@Виктор посмотрит";
  server.post(PEOPLE.marina.id, CHATS.launch.id, request, { mentionIds: [PEOPLE.viktor.id] });
  const { page } = await openPerson(PEOPLE.pavel);
  await openChat(page, CHATS.launch.title);
  await page.locator(".composerRichInput:focus").waitFor();
  await page.keyboard.type("Черновик");
  const held = server.faults.hold("POST /v1/conversations/dm");
  async function writeAtOnce(person: Locator) {
    await person.click();
    const opening = await held.next();
    await page.keyboard.type("Between us");
    await page.keyboard.press("Enter");
    opening.release();
  }
  server.faults.refuse("POST /v1/conversations/dm", { times: 1, message: "Не вышло" });
  await writeAtOnce(bubbles(page, "посмотрит").getByText("@Виктор"));
  await page.getByText("Не вышло").waitFor();
  await page.keyboard.type("!");
  await fieldText(page).toBe("Черновик!");

  await create(page, "Новый чат");
  await page.getByLabel("Поиск пользователей Велмо").fill("Громов");
  await writeAtOnce(page.getByRole("dialog").getByRole("button", { name: PEOPLE.viktor.name }));
  await page.locator(".threadHeader").getByText(PEOPLE.viktor.name).waitFor();
  await page.keyboard.type(", Viktor");
  await fieldText(page).toBe("Between us, Viktor");
  expect(server.messages(CHATS.launch.id).at(-1)?.body).toBe(request);
});

test("whoever presses the field before a colleague's chat has opened loses no letter", async ({
  server,
  openPerson,
}) => {
  server.post(PEOPLE.marina.id, CHATS.launch.id, "@Виктор посмотрит", { mentionIds: [PEOPLE.viktor.id] });
  const { page } = await openPerson(PEOPLE.pavel);
  await openChat(page, CHATS.launch.title);
  const held = server.faults.hold("POST /v1/conversations/dm");
  await bubbles(page, "посмотрит").getByText("@Виктор").click();
  const opening = await held.next();
  await field(page).click({ force: true });
  await page.keyboard.type("Hello");
  opening.release();
  await page.locator(".threadHeader").getByText(PEOPLE.viktor.name).waitFor();
  await fieldText(page).toBe("Hello");
});
