import type { Page } from "playwright";
import { expect } from "vitest";
import type { Conference } from "../../client/records/conference.ts";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { callerAs } from "../../platform/messenger/testClient.ts";
import { bubbles, openChat } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";
import { button } from "../harness/screen.ts";

const viewer = (page: Page) => page.getByRole("dialog", { name: "Итоги встречи" });
const chosenTurn = (page: Page) => page.locator(".turn[aria-current]").innerText();

async function openRecap(page: Page) {
  await openChat(page, CHATS.pilot.title);
  await button(page, "Открыть расшифровку").click();
  await viewer(page).waitFor();
}

test("a recap leads from a decision to the words behind it, and its link brings a colleague there", async ({
  openPerson,
}) => {
  const { page } = await openPerson(PEOPLE.pavel, { permissions: ["clipboard-read", "clipboard-write"] });
  const clipboard = () => page.evaluate(() => navigator.clipboard.readText());
  await openRecap(page);
  const topic = page.locator(".recapTopic").first();
  await topic.evaluate((element) => getSelection()?.selectAllChildren(element));
  await page.locator(".recapPlayer").evaluate((player) => getSelection()?.extend(player, player.childElementCount));
  await page.keyboard.press("ControlOrMeta+c");
  // Words only: neither times nor buttons between them or behind them.
  const minutes = /^Результаты пилота\n- ✅ Тираж .+\nСледующие шаги\n- Алия .+ правления\nзавтра[^]+ · предложено$/;
  await expect.poll(clipboard).toMatch(minutes);

  await button(page, /^Источник: Тираж на все отделения/).click();
  await page.locator(".turn:focus", { hasText: "Тогда решено" }).waitFor();

  await page.getByLabel("Поиск по расшифровке").fill("идем туда");
  await expect.poll(() => page.locator(".turn").allInnerTexts()).toEqual([expect.stringContaining("Идём туда")]);
  await page.getByLabel("Поиск по расшифровке").fill("мурманск");
  await expect.poll(() => page.locator(".turn").count()).toBe(4);
  await page.getByLabel("Говорящий").selectOption(PEOPLE.pavel.name);
  await expect.poll(() => page.locator(".turn mark").allInnerTexts()).toEqual(["Мурманск"]);

  await page.locator(".turn mark").click();
  await button(page, "Ссылка").click();
  await page.getByText("Ссылка скопирована").waitFor();
  const link = await clipboard();
  await page.keyboard.press("Escape");
  await button(page, "К итогам").waitFor({ state: "detached" });
  await page.keyboard.press("Escape");
  await viewer(page).waitFor({ state: "detached" });

  const colleague = await openPerson(PEOPLE.marina, { path: link });
  await colleague.page.locator(".turn:focus").waitFor();
  expect(await chosenTurn(colleague.page)).toContain("А Мурманск?");
  await button(colleague.page, /^Закрыть$/).click();
  await viewer(colleague.page).waitFor({ state: "detached" });
  expect(new URL(colleague.page.url()).search).toBe("");
  // She has never written to him, nor read anything of his.
  await colleague.page.goto(link);
  const profile = colleague.page.getByTitle(`Открыть профиль: ${PEOPLE.timur.name}`);
  await profile.waitFor();
  // Differs only in the fragment, so the page stays.
  await colleague.page.goto(link.replace(/recap=[^&]+/, "recap=older"));
  await colleague.page.getByText("Итоги недоступны или ссылка относится к другой версии.").waitFor();
  await colleague.page.goBack();
  await profile.click();
  await colleague.page.getByRole("heading", { name: PEOPLE.timur.name }).waitFor();
});

test("the transcript goes with the recording, which outlives its address", async ({ openPerson, server }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  // With any route of its own, the browser keeps no files, and has to ask for the recording again.
  await page.route("**/none", (route) => route.abort());
  await openRecap(page);
  await button(page, "Слушать с 01:02").click();
  await button(page, "Расшифровка").click();
  await button(page, "Следовать за записью").click();
  // The recording may be some turns further by now.
  await expect.poll(() => chosenTurn(page)).toMatch(/01:\d\d/);

  const video = page.locator("video[aria-label='Запись встречи']");
  const address = await video.getAttribute("src");
  await page.getByLabel("Скорость воспроизведения").selectOption("2");
  server.expireTokens();
  await video.evaluate((element: HTMLVideoElement) => element.load());
  await expect.poll(() => video.getAttribute("src")).not.toBe(address);
  await expect.poll(() => video.evaluate((element: HTMLVideoElement) => element.paused)).toBe(false);
  const state = await video.evaluate((element: HTMLVideoElement) => [element.currentTime, element.playbackRate]);
  expect(state[0]).toBeGreaterThan(61);
  expect(state[1]).toBe(2);
});

test("the Markdown of a recap opens as text, and its times lead to the turns below", async ({ openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await openChat(page, CHATS.pilot.title);
  await button(page, "Просмотр Markdown").click();
  await page.getByRole("link", { name: "01:02" }).click();
  const turn = page.getByText("Мурманск. Уведомления о готовых картах");
  await expect.poll(() => turn.evaluate((element) => element.getBoundingClientRect().top < innerHeight / 2)).toBe(true);
});

test("after a recorded meeting the chat tells of the transcript, and then shows the recap", async ({
  openPerson,
  server,
}) => {
  server.settings.answersCalls = false;
  const asPavel = callerAs(server, PEOPLE.pavel);
  const { page } = await openPerson(PEOPLE.marina);
  await openChat(page, CHATS.committee.title);
  const start = `POST /v1/conversations/${CHATS.committee.id}/conference/start`;
  const { conference } = await asPavel<{ conference: Conference }>(start);
  await asPavel(`POST /v1/conferences/${conference.id}/recordings/start`);
  const recording = bubbles(page, "Запись конференции");
  const card = page.getByRole("article", { name: `Итоги встречи: ${CHATS.committee.title}` });
  // Both texts stand for seconds only.
  await Promise.all([
    recording.getByText("Транскрибация записи обрабатывается…").waitFor(),
    card.getByText("Сводка готовится…").waitFor(),
    asPavel(`POST /v1/conferences/${conference.id}/end`),
  ]);
  await recording.getByText("Транскрибация записи").waitFor({ state: "detached" });
  await card.getByRole("button", { name: "Повторить сводку" }).click();
  await card.getByText("Три отделения из четырёх").waitFor();
});
