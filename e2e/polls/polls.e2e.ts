import type { Page } from "playwright";
import { expect } from "vitest";
import { EVENT_CHAT } from "../../platform/messenger/resources/eventRuns/sampleEvent.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { bubbles, fieldText, resendButton } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";
import { button } from "../harness/screen.ts";
import { openPollComposer, showOlderChat, showPollChat, showPollsTab } from "./pollPage.ts";

const QUESTION = "Какой пирог заказать?";
const MESSAGES = `/v1/conversations/${EVENT_CHAT.id}/messages`;

async function writePoll(page: Page) {
  await openPollComposer(page);
  await page.keyboard.insertText(QUESTION);
  await page.keyboard.press("Tab");
  await page.keyboard.insertText("С капустой");
  await page.keyboard.press("Enter");
  await page.keyboard.insertText("С вишней");
}

test("a poll is asked, voted in from both sides, closed, and found on the group's page", async ({
  server,
  openPerson,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await showPollChat(page);
  await writePoll(page);
  await page.getByRole("switch", { name: "Анонимное голосование" }).click();
  await button(page, "Создать опрос").click();
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await page.keyboard.type("OK, жду до пяти");
  await fieldText(page).toBe("OK, жду до пяти");
  const card = page.getByRole("region", { name: QUESTION });
  await card.getByRole("button", { name: "С вишней" }).click();
  await button(page, "С вишней: 100%, 1 голос, ваш выбор").waitFor();

  const { id, poll } = server.messages(EVENT_CHAT.id).at(-1) ?? {};
  await server.request(PEOPLE.anna.id, `PUT ${MESSAGES}/${id}/poll/vote`, { option_ids: [poll?.options[0]?.id] });
  await button(page, "С капустой: 50%").waitFor();
  await button(page, "Участники: С капустой").click();
  await page.getByRole("dialog", { name: "Голоса участников" }).getByText(PEOPLE.anna.name).waitFor();
  await page.keyboard.press("Escape");
  await page.locator('[aria-label="Участники: С капустой"]:focus').waitFor();

  await button(page, "С вишней: 50%").click();
  await card.getByText("Участников: 1", { exact: true }).waitFor();
  await card.getByRole("button", { name: "Завершить опрос" }).click();
  await card.locator("button:focus", { hasText: "Отмена" }).waitFor();
  await card.getByRole("button", { name: "Завершить", exact: true }).click();
  await card.getByText("Открытый опрос · завершён").waitFor();

  await showPollsTab(page);
  await server.request(PEOPLE.anna.id, `POST ${MESSAGES}`, { poll: { question: "Чай?", options: ["Да", "Нет"] } });
  await page.getByRole("region", { name: "Чай?" }).waitFor();
  await page.getByRole("tab", { name: /Опросы\s*4/ }).waitFor();
  await page.getByRole("radio", { name: "Завершённые" }).click();
  await expect.poll(() => page.locator(".pollCard").count()).toBe(1);
  await button(page, "Перейти к сообщению").click();
  await page.locator("[data-highlighted]", { hasText: QUESTION }).waitFor();
});

test("a failed poll has one copy and a frozen draft, also after a reload, until it arrives", async ({
  server,
  openPerson,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await showPollChat(page);
  await writePoll(page);
  const outage = server.faults.drop("POST /v1/conversations/:id/messages");
  await button(page, "Создать опрос").click();
  await button(page, "Повторить отправку").click();
  await page.getByText("Повторная отправка не создаст копию").waitFor();
  expect(await bubbles(page, QUESTION).count()).toBe(1);

  await page.reload();
  await showPollChat(page);
  await openPollComposer(page);
  const question = page.getByLabel("Вопрос", { exact: true });
  expect([await question.inputValue(), await question.isDisabled()]).toEqual([QUESTION, true]);
  await page.keyboard.press("Escape");
  outage.remove();
  await resendButton(page).click();
  await page.getByRole("region", { name: QUESTION }).waitFor();
  expect(await bubbles(page, QUESTION).count()).toBe(1);
  await openPollComposer(page);
  expect(await question.inputValue()).toBe("");
});

test("a poll whose answer was lost is sent again from its dialog, and stands in the chat once", async ({
  server,
  openPerson,
}) => {
  server.sockets.refuse();
  server.faults.drop("POST /v1/conversations/:id/messages", { lose: "answer" });
  const { page } = await openPerson(PEOPLE.pavel);
  await showPollChat(page);
  await writePoll(page);
  await button(page, "Создать опрос").click();
  await button(page, "Повторить отправку").waitFor();
  server.faults.clear();
  await button(page, "Повторить отправку").click();
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await page.getByRole("region", { name: QUESTION }).waitFor();
  expect(await bubbles(page, QUESTION).count()).toBe(1);
  expect(server.messages(EVENT_CHAT.id).filter(({ body }) => body.includes(QUESTION))).toHaveLength(1);
});

test("a failed poll that is deleted in its chat can be corrected", async ({ server, openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await showPollChat(page);
  await writePoll(page);
  server.faults.refuse("POST /v1/conversations/:id/messages", { status: 503, times: 1 });
  await button(page, "Создать опрос").click();
  await button(page, "Повторить отправку").waitFor();
  await page.keyboard.press("Escape");
  await bubbles(page, QUESTION).locator(".bubble").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Удалить у меня" }).click();
  await openPollComposer(page);
  await page.getByLabel("Вопрос", { exact: true }).fill("Какой чай?");
  await button(page, "Создать опрос").click();
  await page.getByRole("dialog").waitFor({ state: "detached" });
  expect(server.messages(EVENT_CHAT.id).at(-1)?.poll?.question).toBe("Какой чай?");
});

test("one sees that a poll takes no press before it has been read", async ({ server, openPerson }) => {
  const poll = { question: "Чай?", options: ["Чёрный", "Зелёный"] };
  await server.request(PEOPLE.anna.id, `POST ${MESSAGES}`, { poll });
  const reading = server.faults.hold("GET /v1/conversations/:id/messages/:message/poll");
  const { page, context } = await openPerson(PEOPLE.pavel);
  await showOlderChat(page, EVENT_CHAT.title);
  const card = page.getByRole("region", { name: poll.question });
  const opacity = () => card.getByRole("group").evaluate((group) => getComputedStyle(group).opacity);
  await expect.poll(opacity).toBe("0.5");
  reading.remove();
  await expect.poll(opacity).toBe("1");

  // By ear, too, the message is more than its question.
  await page.keyboard.press("Tab");
  const { nodes } = await (await context.newCDPSession(page)).send("Accessibility.getFullAXTree");
  expect(nodes.map(({ name }) => name?.value)).toContainEqual(expect.stringMatching(/Чай\? Открытый опрос/));
});
