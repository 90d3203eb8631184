import { expect } from "vitest";
import { AWKWARD_TEXTS } from "../../client/content/markdown/awkwardTexts.ts";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { bubbles, chatRow, openChat, write } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";

const DIRECT = CHATS.pavelMarina;
const diagram = (source: string) => `\`\`\`mermaid\n${source}\n\`\`\``;

test("a chat full of awkward texts opens, and one can write in it", async ({ server, openPerson }) => {
  for (const body of Object.values(AWKWARD_TEXTS).toReversed()) server.post(PEOPLE.marina.id, DIRECT.id, body);
  const { page } = await openPerson(PEOPLE.pavel);
  await openChat(page, DIRECT.title);
  await write(page, "Я на связи");
  await expect.poll(() => server.messages(DIRECT.id).at(-1)?.body).toBe("Я на связи");
});

test("records of the wrong shape leave the list and the chat alive, also after a reload", async ({
  server,
  openPerson,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await page.route(/\/v1\/conversations(\/[^/]+\/messages)?(\?|$)/, async (route) => {
    const answer = (await (await route.fetch()).json()) as { conversations?: object[]; messages?: object[] };
    for (const chat of answer.conversations ?? []) {
      Object.assign(chat, { last_message_preview: 5, pinned_messages: [null] });
    }
    const nulls = { reactions: [null], mentions: [null], attachments: [null], parts: [null] };
    Object.assign(answer.messages?.at(-1) ?? {}, nulls, { body: "Уцелело" });
    Object.assign(answer.messages?.at(-2) ?? {}, { body: 5 });
    await route.fulfill({ json: answer });
  });
  await page.route("**/v1/user-statuses/batch", async (route) => {
    const answer = (await (await route.fetch()).json()) as { statuses: object[] };
    for (const status of answer.statuses) Object.assign(status, { kind: "away", message: 5 });
    await route.fulfill({ json: answer });
  });
  const face = chatRow(page, DIRECT.title).locator(".avatar").first();
  for (const _visit of ["from the server", "from the cache"]) {
    await page.reload();
    await openChat(page, DIRECT.title);
    await bubbles(page, "Уцелело").waitFor();
    await expect.poll(() => face.getAttribute("aria-label")).toBe("Отошёл");
  }
  const payload = { user_id: PEOPLE.marina.id, kind: "vacation", message: [], status_revision: 1e6 };
  server.publish(PEOPLE.pavel.id, { type: "user.status.updated", payload });
  await expect.poll(() => face.getAttribute("aria-label")).toContain("В отпуске");
  await page.unrouteAll({ behavior: "ignoreErrors" });
});

test("diagrams are drawn in the room kept for them, and reach nothing outside", async ({ server, openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  const outside: string[] = [];
  await page.route("https://spy.example/**", (route) => route.abort().then(() => outside.push(route.request().url())));
  await openChat(page, DIRECT.title);
  async function receive(source: string) {
    const { id } = server.post(PEOPLE.marina.id, DIRECT.id, diagram(source));
    const selector = `[data-message-id="${id}"] .diagramBlock`;
    const block = page.locator(selector);
    const room = await page.waitForFunction((wanted) => document.querySelector(wanted)?.clientHeight, selector);
    await block.locator("img, .diagramFailure").waitFor();
    expect(await block.evaluate((element) => element.clientHeight)).toBe(await room.jsonValue());
    return block;
  }

  await (await receive("graph\nA --> {")).getByText("Не удалось построить диаграмму").waitFor();
  // It would hold up the page for a minute.
  const circles = Array.from({ length: 100 }, (_, index) => `set s${index}`).join("\n");
  await (await receive(`venn\n${circles}`)).getByText("Она слишком велика").waitFor();
  await receive('graph\nA@{ img: "https://spy.example/1.png" }');
  await receive(
    '%%{init: {"securityLevel": "loose", "htmlLabels": true, "flowchart": {"htmlLabels": true}}}%%\ngraph\n' +
      "A[\"<video poster='https://spy.example/2.png' src=x onerror='alert(1)'>\"]\nclick A \"javascript:alert(1)\"",
  );
  const chart = await receive('xychart-beta\nx-axis ["май", "июнь"]\nbar "План" [3, 4]\nline "Факт" [2, 5]');
  expect(await chart.getByRole("listitem").allTextContents()).toEqual(["План", "Факт"]);
  const picture = chart.getByRole("img");
  await picture.evaluate((image: HTMLImageElement) => image.decode());
  expect(outside).toEqual([]);

  const light = await picture.getAttribute("src");
  await page.evaluate(() => (document.documentElement.dataset.theme = "dark"));
  await expect.poll(async () => (await picture.getAttribute("src")) === light).toBe(false);

  await chart.getByRole("button", { name: "Развернуть" }).click();
  await page.getByRole("button", { name: "Увеличить" }).click();
  await page.getByRole("dialog").getByText("110%").waitFor();
  await page.keyboard.press("Escape");
  await chart.getByRole("button", { name: "Показать код" }).click();
  await chart.getByText("xychart-beta").waitFor();
});
