import type { Page } from "playwright";
import { describe, expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { signInThroughForm } from "../harness/browser.ts";
import { bubbles, chatRow, fieldText, openChat, resendButton, signOut, write } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";

const { pavel, marina } = PEOPLE;
const DIRECT = CHATS.pavelMarina;

/** How often each of the texts stands in the open conversation. */
const copiesOf = (page: Page, ...texts: string[]) =>
  expect.poll(() => Promise.all(texts.map((text) => bubbles(page, text).count())));

describe("with colleagues who answer", () => {
  test.override({ serverOptions: { answers: true, answerPace: 0.1 } });

  test("a person signs in, writes, gets an answer live, and finds it all after a reload", async ({
    server,
    openPerson,
  }) => {
    const { page } = await openPerson(pavel, { via: "form" });
    await openChat(page, DIRECT.title);
    const before = server.messages(DIRECT.id).length;
    await write(page, "Доклад готов?");
    await expect.poll(() => server.messages(DIRECT.id)).toHaveLength(before + 2);
    const answer = page.locator(`[data-message-id="${server.messages(DIRECT.id).at(-1)?.id}"]`);
    await answer.waitFor();

    await page.reload();
    await openChat(page, DIRECT.title);
    await answer.waitFor();
    await copiesOf(page, "Доклад готов?").toEqual([1]);
  });
});

test("two people see one conversation from its two sides", async ({ server, openPerson }) => {
  const [{ page: his }, { page: hers }] = await Promise.all([openPerson(pavel), openPerson(marina)]);
  await openChat(his, DIRECT.title);
  await expect.poll(() => server.sockets.count(marina.id)).toBe(1);

  await his.keyboard.type("Пишу тебе");
  await chatRow(hers, pavel.name).getByText("печатает").waitFor();
  await his.keyboard.press("Enter");
  await chatRow(hers, pavel.name)
    .getByLabel(/Непрочитанных/)
    .waitFor();
  await expect.poll(() => hers.title()).toMatch(/^\(\d+\) Велмо/);

  await openChat(hers, pavel.name);
  await bubbles(his, "Пишу тебе").getByLabel("Прочитано").waitFor();
  await write(hers, "Вижу, отвечаю");
  for (const page of [his, hers]) await copiesOf(page, "Пишу тебе", "Вижу, отвечаю").toEqual([1, 1]);
});

test("without a network the window stays readable; afterwards nothing is missing or double", async ({
  server,
  openPerson,
}) => {
  const { page } = await openPerson(pavel);
  await openChat(page, DIRECT.title);
  await expect.poll(() => server.sockets.count(pavel.id)).toBe(1);
  server.post(marina.id, DIRECT.id, "До обрыва");
  await copiesOf(page, "До обрыва").toEqual([1]);

  server.goOffline();
  await write(page, "Моё без связи");
  await resendButton(page).waitFor();
  server.post(marina.id, DIRECT.id, "Во время обрыва");
  server.post(marina.id, CHATS.committee.id, "И в другом чате");
  await page.getByRole("img", { name: "Подключение..." }).waitFor();
  await copiesOf(page, "До обрыва", "Во время обрыва").toEqual([1, 0]);

  server.goOnline();
  await page.getByRole("img", { name: "онлайн", exact: true }).waitFor();
  await resendButton(page).click();
  await page.locator("[data-message-id^=local-]").waitFor({ state: "detached" });
  await copiesOf(page, "До обрыва", "Во время обрыва", "Моё без связи").toEqual([1, 1, 1]);
  await chatRow(page, CHATS.committee.title).getByText("И в другом чате").waitFor();
  expect(server.messages(DIRECT.id).filter(({ body }) => body === "Моё без связи")).toHaveLength(1);
});

test("a token that expires mid-way is renewed unseen", async ({ server, openPerson }) => {
  const { page } = await openPerson(pavel);
  await openChat(page, DIRECT.title);
  const renewals = () => server.requests("POST /v1/auth/refresh").length;
  const before = renewals();
  server.expireTokens(pavel.id);
  await write(page, "Со старым токеном");
  await page.keyboard.insertText("пишу дальше");
  await expect.poll(() => server.messages(DIRECT.id).at(-1)?.body).toBe("Со старым токеном");

  server.post(marina.id, DIRECT.id, "На новом соединении");
  await copiesOf(page, "Со старым токеном", "На новом соединении").toEqual([1, 1]);
  await fieldText(page).toBe("пишу дальше");
  expect(renewals()).toBe(before + 1);
  expect(await page.getByRole("alert").allInnerTexts()).toEqual([]);
});

test.for(["signs out", "is signed out by the server"])(
  "the next person sees nothing of one who %s",
  async (way, { server, openPerson }) => {
    server.post(marina.id, DIRECT.id, "Только между нами");
    const { page } = await openPerson(pavel);
    await openChat(page, DIRECT.title);
    await page.keyboard.insertText("Между нами и это");
    if (way === "signs out") await signOut(page, "Не отправлено: 1 черновик. Выйти и удалить?");
    else server.revokeSessions(pavel.id);
    await page.getByLabel("Номер телефона", { exact: true }).waitFor();

    const glimpses = await page.evaluateHandle(() => {
      const seen: string[] = [];
      new MutationObserver(() => seen.push(...(/между нами/i.exec(document.body.innerText) ?? []))).observe(
        document.body,
        {
          childList: true,
          subtree: true,
        },
      );
      return seen;
    });
    await signInThroughForm(page, PEOPLE.olga.phone);
    await openChat(page, pavel.name);
    await fieldText(page).toBe("");
    expect(await glimpses.jsonValue()).toEqual([]);
    expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toMatch(/между нами/i);
  },
);

test("the search finds a chat and a colleague without one, both typed in the wrong layout, and a message", async ({
  server,
  openPerson,
}) => {
  server.post(marina.id, CHATS.committee.id, "Кворум собран");
  const { page } = await openPerson(pavel);
  const search = page.getByRole("searchbox", { name: "Поиск по чатам" });
  const header = page.locator(".threadHeader");

  await search.fill("lt;ehyfz");
  await search.press("Enter");
  await header.getByText(CHATS.duty.title).waitFor();

  await search.fill("кворум");
  await page.getByRole("region", { name: "Сообщения" }).getByRole("button").click();
  await page.locator("[data-highlighted]").getByText("Кворум собран").waitFor();

  await search.fill("uhjvjd");
  await page.getByRole("region", { name: "Контакты и чаты" }).getByText(PEOPLE.viktor.name).waitFor();
  await search.press("Enter");
  await header.getByText(PEOPLE.viktor.name).waitFor();
  await search.press("Escape");
  await chatRow(page, DIRECT.title).waitFor();
});

test("a narrow window shows one pane at a time and keeps the words being written", async ({ openPerson }) => {
  const { page } = await openPerson(pavel);
  await openChat(page, DIRECT.title);
  await page.keyboard.insertText("Начал на широком");

  await page.setViewportSize({ width: 720, height: 800 });
  await page.getByRole("main").waitFor({ state: "detached" });
  await chatRow(page, DIRECT.title).click();
  await fieldText(page).toBe("Начал на широком");
  expect(await page.locator(".chatRow").count()).toBe(0);

  await page.getByRole("button", { name: /^Назад/ }).click();
  await chatRow(page, DIRECT.title).getByText("Начал на широком").waitFor();
});
