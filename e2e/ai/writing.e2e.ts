import type { Page } from "playwright";
import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { named } from "../attaching/attachingPage.ts";
import { bubbles, openChat, write } from "../harness/chatPage.ts";
import { test as flowTest } from "../harness/fixtures.ts";

const CORRECT = "POST /v1/text/correct";
const composer = (page: Page) => page.locator(".composerBar .composerRichInput");
const variant = (page: Page) => page.getByRole("textbox", { name: "Результат исправления" });
const aiButton = (page: Page) => page.locator(".composer").getByRole("button", { name: "Исправить текст" });
const textOf = (field: ReturnType<typeof composer>) => expect.poll(async () => (await field.innerText()).trim());

const test = flowTest.extend({ serverOptions: { answerPace: 0 } });

test("a text is corrected, translated and taken, and the composer's undo brings the old one back", async ({
  server,
  openPerson,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await openChat(page, CHATS.pavelMarina.title);
  expect(await aiButton(page).getAttribute("title")).toBe("Введите текст для исправления.");
  await page.keyboard.insertText("колеги отчет готов");
  await aiButton(page).click();
  await textOf(variant(page)).toBe("Коллеги, отчёт готов.");
  await page.keyboard.press("Escape");
  await page.locator(".composerBar .composerRichInput:focus").waitFor();
  await aiButton(page).click();
  await textOf(variant(page)).toBe("Коллеги, отчёт готов.");

  await named(page, "Без перевода").click();
  await page.keyboard.type("английский\n");
  // Choosing the open chat again leaves the work as it is.
  await openChat(page, CHATS.pavelMarina.title);
  await page.getByText("Настройки изменены.").waitFor();
  expect(await named(page, "Заменить текст").isDisabled()).toBe(true);
  expect(server.requests(CORRECT)).toHaveLength(1);
  await named(page, "Обновить текст").click();
  await textOf(variant(page)).toBe("Colleagues, the report is ready.");

  await variant(page).click();
  await page.keyboard.type(" ");
  await named(page, "Добавить ссылку").click();
  await page.keyboard.type("Link");
  await page.getByLabel("Адрес ссылки").fill("https://example.ru/a (1)");
  await page.keyboard.press("Enter");
  await variant(page).getByText("Link").waitFor();
  await named(page, "Заменить текст").click();
  await page.locator(".composerBar .composerRichInput:focus").waitFor();
  await page.keyboard.press("ControlOrMeta+z");
  await textOf(composer(page)).toBe("колеги отчет готов");
  await page.keyboard.press("ControlOrMeta+Shift+z");
  await page.keyboard.press("Enter");
  await expect
    .poll(() => server.messages(CHATS.pavelMarina.id).at(-1)?.body)
    .toBe("Colleagues, the report is ready. [Link](https://example.ru/a%20%281%29)");

  await page.keyboard.insertText("колеги отчет готов");
  await aiButton(page).click();
  await textOf(variant(page)).toMatch(/./);
  const offered = (await variant(page).innerText()).trim();
  await page.keyboard.press("Enter");
  await textOf(composer(page)).toBe(offered);
});

test("a post that is being written waits in its chat, whatever else is read or sent", async ({
  server,
  openPerson,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  const post = page.getByRole("textbox", { name: "Текст поста" });
  await openChat(page, CHATS.launch.title);
  await named(page, "Создать пост с ИИ").click();
  await page.getByRole("textbox", { name: "Ваш запрос" }).and(page.locator(":focus")).waitFor();
  await page.keyboard.type("тираж первого июня");
  const answers = server.faults.hold(CORRECT, { times: 1 });
  await named(page, "Создать текст").click();
  const answer = await answers.next();
  await openChat(page, CHATS.pavelMarina.title);
  answer.release();
  await openChat(page, CHATS.launch.title);
  await post.getByText("Тираж первого июня").waitFor();
  await page.reload();
  await openChat(page, CHATS.launch.title);
  await named(page, "Создать пост с ИИ").click();
  await post.getByText("Тираж первого июня").waitFor();

  await composer(page).click();
  await write(page, "Скоро будет пост");
  await bubbles(page, "Скоро будет пост").waitFor();
  await named(page, "Добавить в черновик").click();
  await composer(page).getByText("Тираж первого июня").waitFor();
  await composer(page).press("Enter");
  await textOf(composer(page)).toBe("");
  await named(page, "Создать пост с ИИ").click();
  expect(await page.getByRole("textbox", { name: "Ваш запрос" }).inputValue()).toBe("");
  await composer(page).fill("концерт в мае");
  await named(page, "Обновить текст").click();
  await post.getByText("Концерт в мае").waitFor();
  await named(page, "Закрыть ИИ-редактор").click();

  // Corrected notes keep their post, and the next one is made from them.
  await composer(page).fill("ярмарка в субботу");
  await aiButton(page).click();
  await named(page, "Создать пост").click();
  await named(page, "Создать текст").click();
  await post.getByText("Ярмарка в субботу").waitFor();
  await named(page, "Закрыть ИИ-редактор").click();
  await composer(page).fill("ярмарка в воскресенье");
  await aiButton(page).click();
  await named(page, "Создать пост").click();
  await post.getByText("Ярмарка в субботу").waitFor();
  await named(page, "Обновить текст").click();
  await post.getByText("Ярмарка в воскресенье").waitFor();
  await composer(page).fill("концерт в парке");
  await named(page, "Обновить текст").click();
  await post.getByText("Концерт в парке").waitFor();

  // The next message is not for the post, which keeps its notes.
  await composer(page).fill("");
  await write(page, "Скоро расскажем");
  await bubbles(page, "Скоро расскажем").waitFor();
  expect(await page.locator(".aiBrief textarea").inputValue()).toBe("концерт в парке");
});

test("another text begins anew, and while it becomes a post its notes stay; the former post waits for its own", async ({
  server,
  openPerson,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  const brief = page.getByRole("textbox", { name: "Ваш запрос" });
  await openChat(page, CHATS.launch.title);
  await named(page, "Создать пост с ИИ").click();
  await brief.fill("тираж первого июня");
  const answers = server.faults.hold(CORRECT, { times: 1 });
  await named(page, "Создать текст").click();
  const late = await answers.next();
  await named(page, "Закрыть ИИ-редактор").click();
  late.release();
  await composer(page).fill("Скоро");
  await aiButton(page).click();
  await named(page, "Создать пост").click();
  expect(await brief.inputValue()).toBe("Скоро");
  await page.getByRole("button", { name: "Отправить", disabled: true }).waitFor();
  await page.locator(".aiEditor").getByRole("button", { name: "Исправить текст" }).click();
  await named(page, "Отправить").click();
  await named(page, "Создать пост с ИИ").click();
  expect(await brief.inputValue()).toBe("тираж первого июня");
  await named(page, "Создать текст").click();
  await page.getByRole("textbox", { name: "Текст поста" }).getByText("Тираж первого июня").waitFor();
});

test("an edit is corrected too, but never by the answer to a text that has changed since", async ({
  server,
  openPerson,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await openChat(page, CHATS.launch.title);
  await write(page, "щас зделаю");
  await bubbles(page, "щас зделаю").waitFor();
  await page.locator("[data-message-id^=local-]").waitFor({ state: "detached" });
  await page.keyboard.press("ArrowUp");
  const answers = server.faults.hold(CORRECT, { times: 1 });
  await aiButton(page).click();
  const late = await answers.next();
  await composer(page).click();
  await page.keyboard.type(" отчет");
  await page.getByText("Текст в сообщении изменён.").waitFor();
  late.release();
  await named(page, "Обновить текст").click();
  await named(page, "Заменить текст").click();
  await named(page, "Сохранить изменения").click();
  await bubbles(page, "Сейчас сделаю отчёт.").waitFor();

  await page.keyboard.type("@Мар");
  await page.getByRole("option", { name: /Марина/ }).click();
  await expect
    .poll(() => aiButton(page).getAttribute("title"))
    .toBe("Исправление недоступно для сообщений с упоминаниями.");
});
