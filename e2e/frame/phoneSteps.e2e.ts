import type { Page } from "playwright";
import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { pick, textFile } from "../attaching/attachingPage.ts";
import { chatRow, field, fieldText, openChat } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";
import { chooseFor } from "../sending/actions.ts";

const PHONE = { viewport: { width: 390, height: 844 } };

const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name });
const heading = (page: Page, name: string) => page.getByRole("heading", { name, exact: true });
/** As the browser's own button does, which waits for no load. */
const goBack = (page: Page) => page.evaluate(() => history.back());
const step = (page: Page) => expect.poll(() => page.evaluate(() => history.state?.phoneStep ?? 0));

test("on a phone Back uncovers what is below, one at a time, and Forward leads to the chat again", async ({
  openPerson,
}) => {
  const { page } = await openPerson(PEOPLE.pavel, PHONE);
  await chatRow(page, CHATS.launch.title).click();
  await button(page, /^Открыть данные/).click();
  await button(page, "Добавить").click();
  await heading(page, "Добавить участников").waitFor();
  await step(page).toBe(3);
  await goBack(page);
  await heading(page, CHATS.launch.title).waitFor();
  await goBack(page);
  await field(page).waitFor();
  await goBack(page);
  await chatRow(page, CHATS.launch.title).waitFor();

  await page.evaluate(() => history.forward());
  await field(page).waitFor();
  await step(page).toBe(1);
  await page.reload();
  await chatRow(page, CHATS.launch.title).waitFor();
  await step(page).toBe(0);

  await page.getByLabel("Поиск по чатам").fill("запуск");
  await page.locator(".searchResults .listRow").first().click();
  await field(page).waitFor();
  await step(page).toBe(2);
  await goBack(page);
  await page.locator(".searchResults").waitFor();
  await goBack(page);
  await chatRow(page, CHATS.launch.title).waitFor();

  await button(page, "Открыть меню создания").click();
  await page.getByRole("menuitem", { name: "Новая папка" }).click();
  await page.getByRole("dialog").waitFor();
  await step(page).toBe(1);
  await goBack(page);
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await step(page).toBe(0);
});

test("a window that is made narrow and wide again leaves whoever writes alone", async ({ openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  const resize = (width: number) => page.setViewportSize({ width, height: 800 });
  await openChat(page, CHATS.launch.title);
  for (const [width, word] of [
    [719, "Узко"],
    [1280, ", широко"],
  ] as const) {
    await resize(width);
    await page.locator(width < 720 ? ".alphaShell-phone-thread" : ".alphaShell-desktop").waitFor();
    await page.keyboard.type(word);
  }
  await fieldText(page).toBe("Узко, широко");

  await page.getByLabel("Поиск по чатам").fill("бан");
  await resize(719);
  await page.locator(".alphaShell-phone-list").waitFor();
  await page.keyboard.type("к");
  await resize(1280);
  await field(page).waitFor();
  await page.locator(".sidebar input:focus").waitFor();
  await page.keyboard.type("и");
  expect(await page.getByLabel("Поиск по чатам").inputValue()).toBe("банки");
});

test("in a narrow window one writes at once, and only a touched phone waits for a tap", async ({
  openPerson,
  server,
}) => {
  const { page } = await openPerson(PEOPLE.pavel, PHONE);
  await chatRow(page, CHATS.launch.title).click();
  await page.locator(".composerRichInput:focus").waitFor();
  await page.keyboard.type("Смета");
  await pick(page, "Файл", [textFile("Смета.txt")]);
  await page.locator(".composer").getByText("Смета.txt").waitFor();
  await page.keyboard.press("Enter");
  await expect
    .poll(() => server.messages(CHATS.launch.id).at(-1))
    .toMatchObject({ body: "Смета", attachments: [{ name: "Смета.txt" }] });
  await page.locator(".threadBody").focus();
  await chooseFor(page, "Смета", "Ответить");
  await page.locator(".composerRichInput:focus").waitFor();

  const { page: phone } = await openPerson(PEOPLE.marina, { ...PHONE, hasTouch: true, isMobile: true });
  await chatRow(phone, CHATS.launch.title).tap();
  await phone.locator("[data-message-id]").last().waitFor();
  expect(await phone.locator(".composerRichInput:focus").count()).toBe(0);
});
