import type { Page } from "playwright";
import { expect } from "vitest";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { bubbles, chatRow, fieldText, openChat } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";

const { pavel, marina, ilya, olga } = PEOPLE;
const GROUP = { title: "Планёрка", memberIds: [marina.id, pavel.id, ilya.id, olga.id] };
const REACT = "POST /v1/conversations/:id/messages/:message/reactions";

async function choose(page: Page, text: string, item: string): Promise<void> {
  await bubbles(page, text).locator(".bubble").click({ button: "right" });
  await page.getByRole("menuitem", { name: item, exact: true }).click();
}

const highlighted = (page: Page) => expect.poll(() => page.locator("[data-highlighted] .bubbleText").innerText());

test("pins lead through a long history, and the search finds what is far back", async ({ server, openPerson }) => {
  const { id } = server.createGroup({ ...GROUP, history: 300 });
  await server.request(marina.id, `POST /v1/conversations/${id}/messages/${server.messages(id)[6]?.id}/pin`);
  server.post(marina.id, id, "Решение принято");
  const { page } = await openPerson(pavel);
  await openChat(page, GROUP.title);
  await page.getByRole("button", { name: "Поиск по чату" }).click();

  server.faults.drop("GET /v1/search/messages", { times: 1 });
  await page.getByRole("searchbox", { name: "Поиск в чате" }).fill("Сообщение 25");
  const search = page.getByRole("search", { name: "Поиск по чату" });
  await search.getByRole("button", { name: "Повторить" }).click();
  await search.getByText("1 / 12").waitFor();
  await page.getByRole("button", { name: /^Открыть данные/ }).click();
  await page.getByRole("button", { name: "Назад" }).click();
  await search.getByRole("searchbox").press("ArrowUp");
  await highlighted(page).toContain("Сообщение 125");
  // "Сообщение 177" in the other keyboard layout.
  await search.getByRole("searchbox").fill("Cjj,otybt 177");
  await page.keyboard.press("Enter");
  await highlighted(page).toContain("Сообщение 177");
  await page.keyboard.press("Escape");
  await page.locator(".composerRichInput:focus").waitFor();

  await page.getByRole("button", { name: "К последним сообщениям" }).click();
  await choose(page, "Решение принято", "Закрепить");
  const bar = page.getByTitle("Перейти к закрепленному сообщению");
  await bar.getByText("1 из 2").click();
  await highlighted(page).toContain("Решение принято");
  await bar.getByText("2 из 2").click();
  await highlighted(page).toMatch(/Сообщение 7\D/);
  await page.locator("[data-highlighted] .bubble").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Открепить" }).click();
  await expect.poll(() => bar.innerText()).toMatch(/Решение принято$/);
});

test("a selection follows the chat, spares the draft, and deletes for all only what it may", async ({
  server,
  openPerson,
}) => {
  const { id } = server.createGroup(GROUP);
  const foreign = server.post(marina.id, id, "Чужое");
  for (const body of ["Первое моё", "Второе моё", "Останется"]) server.post(pavel.id, id, body);
  const { page } = await openPerson(pavel);
  await openChat(page, GROUP.title);
  await page.keyboard.insertText("Черновик");

  await choose(page, "Первое моё", "Выбрать");
  const bar = page.getByRole("group", { name: "Выбранные сообщения" });
  await bar.waitFor();
  await bubbles(page, "Второе моё").getByRole("checkbox").click();
  await bubbles(page, "Чужое").locator(".bubbleText").click();
  const text = await bubbles(page, "Останется").locator(".bubbleText").boundingBox();
  await page.mouse.move((text?.x ?? 0) + 2, (text?.y ?? 0) + 10);
  await page.mouse.down();
  await page.mouse.move((text?.x ?? 0) + 40, (text?.y ?? 0) + 10);
  await page.mouse.up();
  await bar.getByText("3 сообщения выбрано").waitFor();

  await bar.getByRole("button", { name: "Удалить" }).click();
  await page.getByRole("dialog").waitFor();
  expect(await page.getByLabel("Удалить у всех").count()).toBe(0);
  await page.keyboard.press("Escape");
  await server.request(marina.id, `DELETE /v1/conversations/${id}/messages/${foreign.id}`);
  await bar.getByText("2 сообщения выбрано").waitFor();
  await bar.getByRole("button", { name: "Удалить" }).click();
  await page.getByLabel("Удалить у всех").check();
  await page.getByRole("button", { name: "Подтвердить удаление" }).click();
  await expect.poll(() => server.messages(id).map(({ body }) => body)).toEqual(["Останется"]);
  await fieldText(page).toBe("Черновик");
  await page.locator(".composerRichInput:focus").waitFor();

  await choose(page, "Останется", "Выбрать");
  await bar.waitFor();
  await choose(page, "Останется", "Редактировать");
  await page.locator(".composerRichInput:focus", { hasText: "Останется" }).waitFor();
  await choose(page, "Останется", "Выбрать");
  await bar.waitFor();
  await page.getByRole("region", { name: "История сообщений" }).press("Enter");
  await page.keyboard.press("Space");
  await bar.waitFor({ state: "detached" });
});

test("the author sees who has read and who has reacted, and can mark the chat unread", async ({
  server,
  openPerson,
}) => {
  const { id } = server.createGroup(GROUP);
  const own = server.post(pavel.id, id, "Начинаем в десять");
  server.post(marina.id, id, "Буду");
  const reactions = `POST /v1/conversations/${id}/messages/${own.id}/reactions`;
  for (const person of [marina, ilya, olga]) await server.request(person.id, reactions, { emoji: "🔥" });
  // A small laptop that enlarges everything.
  const { page } = await openPerson(pavel, { viewport: { width: 1093, height: 530 } });
  await openChat(page, GROUP.title);

  await choose(page, "Начинаем", "Прочитано 1 из 3");
  const menu = page.getByRole("menu", { name: "Действия с сообщением" });
  expect(await menu.evaluate(({ scrollHeight, clientHeight }) => scrollHeight - clientHeight)).toBe(0);
  const readers = page.getByRole("dialog", { name: "Кто прочитал сообщение" });
  await readers.getByText(marina.name).waitFor();
  await server.request(ilya.id, `POST /v1/conversations/${id}/read`);
  await readers.getByText(ilya.name).waitFor();
  await page.keyboard.press("Escape");
  server.faults.drop(REACT, { times: 1 });
  await page.getByRole("menuitemcheckbox", { name: "Поставить реакцию 👍" }).click();
  await page.getByRole("alert").waitFor();
  const asked = server.requests(REACT).length;
  await page.getByRole("menuitemcheckbox", { name: "Поставить реакцию 👍" }).evaluate((button: HTMLElement) => {
    button.click();
    button.click();
  });
  await page.getByRole("menu").waitFor({ state: "detached" });
  expect(server.requests(REACT)).toHaveLength(asked + 1);

  await page.getByRole("button", { name: "🔥 3" }).click({ button: "right" });
  await page.getByRole("dialog", { name: "Кто поставил реакцию" }).getByText(olga.name).waitFor();
  await page.keyboard.press("Escape");

  await choose(page, "Буду", "Пометить непрочитанным");
  await chatRow(page, GROUP.title).locator(".badge").waitFor();
});

test("readers come page by page, each once, and a failed page is asked for again", async ({ server, openPerson }) => {
  const { id } = server.createGroup(GROUP);
  server.post(pavel.id, id, "Всем привет");
  server.post(marina.id, id, "Привет");
  const { page } = await openPerson(pavel);
  const people = Array.from({ length: 120 }, (_, at) => ({ user_id: `u${at}`, display_name: `Читатель ${at}` }));
  let isRefusing = false;
  await page.route("**/readers?*", (route) => {
    if (isRefusing) return route.fulfill({ status: 403, json: {} });
    const start = Number(new URL(route.request().url()).searchParams.get("cursor"));
    // Each page repeats the last reader of the one before.
    const next_cursor = start + 50 < people.length ? String(start + 49) : "";
    return route.fulfill({ json: { readers: people.slice(start, start + 50), read_count: 120, next_cursor } });
  });
  await openChat(page, GROUP.title);
  await choose(page, "Всем привет", "Прочитано 1 из 3");
  const readers = page.getByRole("dialog", { name: "Кто прочитал сообщение" });
  const listed = () => expect.poll(() => readers.getByRole("listitem").count());
  const scrollToEnd = () => readers.getByRole("list").evaluate((list) => list.scrollTo(0, list.scrollHeight));

  await listed().toBe(50);
  await scrollToEnd();
  await listed().toBe(99);
  isRefusing = true;
  await scrollToEnd();
  await readers.getByRole("alert").waitFor();
  isRefusing = false;
  await readers.getByRole("button", { name: "Повторить" }).click();
  await listed().toBe(120);
  expect(await readers.getByText("Прокрутите").count()).toBe(0);
});
