import type { Page } from "playwright";
import { expect } from "vitest";
import type { Message } from "../../client/records/message.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import type { MessengerServer } from "../../platform/messenger/server.ts";
import { named, photo, pick } from "../attaching/attachingPage.ts";
import { bubbles, chatRow, openChat, resendButton, write } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";
import { openPollComposer } from "../polls/pollPage.ts";

const { pavel, marina } = PEOPLE;
const GROUP = { title: "Длинная история", memberIds: [pavel.id, marina.id] };

/** Where a message stands, or null while it is not positioned on screen. */
function topOf(page: Page, messageId = ""): Promise<number | null> {
  return page.evaluate((id) => {
    const row = document.querySelector(`.threadBody[aria-busy="false"] [data-message-id="${id}"]`);
    const top = Math.round(row?.getBoundingClientRect().top ?? -1);
    return top > 0 && top < innerHeight ? top : null;
  }, messageId);
}

async function expectTop(page: Page, messageId: string | undefined, top: number | null) {
  await expect.poll(async () => Math.abs(((await topOf(page, messageId)) ?? NaN) - (top ?? NaN))).toBeLessThan(1.5);
}

/** Opens a sender's page from the thread, lets something happen, and comes back. */
async function visitContactPage(page: Page, meanwhile: () => unknown = () => {}) {
  await page.locator(".messageAvatar").last().dispatchEvent("click");
  await page.locator(".threadBody").waitFor({ state: "detached" });
  await meanwhile();
  await page
    .getByRole("button", { name: /^Назад/ })
    .first()
    .click();
}

/** As when one works in another window and still sees this one. */
async function turnAway(page: Page, isAway: boolean) {
  await page.evaluate((away) => {
    document.hasFocus = () => !away;
    window.dispatchEvent(new Event(away ? "blur" : "focus"));
  }, isAway);
}

async function unreadOnServer(server: MessengerServer, id: string) {
  const { conversations } = await server.request<{ conversations: { id: string; unread_count?: number }[] }>(
    pavel.id,
    "GET /v1/conversations",
  );
  return conversations.find((chat) => chat.id === id)?.unread_count ?? 0;
}

test.for([
  ["desktop", { width: 1280, height: 800 }],
  ["phone", { width: 390, height: 800 }],
] as const)(
  "back from a page the thread stands at the same row, and from its end at the first missed message, on a %s",
  async ([, viewport], { server, openPerson }) => {
    const { id } = server.createGroup({ ...GROUP, history: 90 });
    const idOf = (number: number) => server.messages(id)[number - 1]?.id;
    const { page } = await openPerson(pavel, { viewport, path: `/?conversation=${id}&message=${idOf(10)}` });
    await page.locator("[data-highlighted]").waitFor();
    await page.locator(".composerRichInput").waitFor();
    await page.locator(`[data-message-id="${idOf(50)}"]`).evaluate((row) => row.scrollIntoView({ block: "center" }));
    await page.locator(".datePill").waitFor({ state: "attached" });
    const inHistory = await topOf(page, idOf(50));
    await visitContactPage(page, () => server.post(marina.id, id, "Пока вас не было"));
    await expectTop(page, idOf(50), inHistory);

    await page.getByRole("button", { name: "К последним сообщениям" }).click();
    await expect.poll(() => unreadOnServer(server, id)).toBe(0);
    await visitContactPage(page, () => Array.from({ length: 40 }, () => server.post(marina.id, id, "Ещё одно")));
    await expect.poll(() => topOf(page, idOf(92))).toBeLessThan(250);
    expect(await unreadOnServer(server, id)).toBeGreaterThan(15);
  },
);

test("the way down leads from an old message to the first unread one, and from there to the end, which reads all", async ({
  server,
  openPerson,
}) => {
  const { id } = server.createGroup({ ...GROUP, history: 260, unread: 160 });
  const [old, firstUnread] = [server.messages(id)[20]?.id, server.messages(id)[100]?.id];
  const { page } = await openPerson(pavel, { path: `/?conversation=${id}&message=${old}` });
  await page.locator("[data-highlighted]").waitFor();
  const wayDown = page.getByRole("button", { name: "К последним сообщениям" });
  // Many people press twice where one press is meant.
  await wayDown.dblclick();
  await expect.poll(() => topOf(page, firstUnread)).not.toBeNull();
  expect(await unreadOnServer(server, id)).toBeGreaterThan(100);

  await wayDown.click();
  await expect.poll(() => unreadOnServer(server, id)).toBe(0);
  server.post(marina.id, id, "Следующее");
  await expect.poll(() => unreadOnServer(server, id)).toBe(0);
});

test("the way down leads to the end of a chat that was marked unread as a whole", async ({ server, openPerson }) => {
  const { id } = server.createGroup({ ...GROUP, history: 260 });
  const { page } = await openPerson(pavel, { path: `/?conversation=${id}&message=${server.messages(id)[20]?.id}` });
  await page.locator("[data-highlighted]").waitFor();
  await chatRow(page, GROUP.title).click({ button: "right" });
  await page.getByRole("menuitem", { name: "Пометить непрочитанным" }).click();
  await page.getByRole("button", { name: "К последним сообщениям" }).click();
  await expect.poll(() => topOf(page, server.messages(id).at(-1)?.id)).not.toBeNull();
});

test.for([40, 300])(
  "whoever is led past %i messages to a question stays there, and has not read them",
  async (jumped, { server, openPerson }) => {
    const { id } = server.createGroup({ ...GROUP, history: 30 });
    const other = server.createGroup({ ...GROUP, title: "Другое", history: 1 });
    const miss = (count: number) => Array.from({ length: count }, () => server.post(marina.id, id, "Пока вас не было"));
    miss(jumped);
    const question = server.post(marina.id, id, `@${pavel.name}, едем?`, { mentionIds: [pavel.id] });
    miss(5);
    const { page } = await openPerson(pavel);
    await openChat(page, GROUP.title);
    await expect.poll(() => unreadOnServer(server, id)).toBeLessThan(jumped + 6);
    const unseen = await unreadOnServer(server, id);

    await page.getByRole("button", { name: /^К упоминанию/ }).click();
    await page.locator("[data-highlighted]").waitFor();
    for (const isAway of [true, false]) await turnAway(page, isAway);
    await page.waitForTimeout(300);
    expect(await topOf(page, question.id)).not.toBeNull();
    await openChat(page, other.title);
    expect(await unreadOnServer(server, id)).toBe(unseen);
    await openChat(page, GROUP.title);
    await expect.poll(() => topOf(page, server.messages(id).at(-1 - unseen)?.id)).toBeLessThan(250);
  },
);

type Absence = (page: Page, server: MessengerServer, miss: () => Message[]) => Promise<unknown>;

/** Where the thread goes on, and nobody sees it. */
function elsewhere(
  leave: (page: Page, server: MessengerServer) => Promise<unknown>,
  comeBack: (page: Page, server: MessengerServer) => Promise<unknown>,
): Absence {
  return async (page, server, miss) => {
    await leave(page, server);
    await page.locator(`[data-message-id="${miss().at(-1)?.id}"]`).waitFor({ state: "attached" });
    await comeBack(page, server);
  };
}

const ABSENCES: Record<string, Absence> = {
  "work in another window": elsewhere(
    (page) => turnAway(page, true),
    (page) => turnAway(page, false),
  ),
  "a walk away from the desk": elsewhere(
    async (page) => {
      await page.clock.install();
      await page.reload();
      await openChat(page, GROUP.title);
      for (let looks = 0; looks < 2; looks++) await page.clock.fastForward(5 * 60_000);
    },
    (page) => page.mouse.move(640, 420),
  ),
  "a call": elsewhere(
    async (page, server) => {
      await server.calls.start(marina.id, pavel.id, "audio");
      await page.locator(".callStrip", { hasText: "Входящий звонок" }).click();
      await page.locator(".mainPanel[inert]").waitFor();
    },
    (_, server) => server.calls.leave(marina.id),
  ),
  "a dialog": elsewhere(
    async (page) => {
      await page.getByRole("button", { name: /^Инвайты/ }).click();
      await page.getByRole("dialog").waitFor();
    },
    (page) => page.keyboard.press("Escape"),
  ),
  async "an outage"(_, server, miss) {
    server.goOffline();
    miss();
    server.goOnline();
  },
  async "an outage in which one has written"(page, server, miss) {
    server.goOffline();
    miss();
    await write(page, "Вы здесь?");
    await resendButton(page).waitFor();
    server.goOnline();
  },
  async "a time without events"(_, server, miss) {
    server.sockets.refuse();
    server.sockets.cut();
    miss();
  },
  /** The token has run out, and is renewed before the connection is back. */
  async "a night's sleep"(page, server, miss) {
    await page.evaluate((now) => void (Date.now = () => now + performance.now()), Date.now() + 60_000);
    server.expireTokens(pavel.id);
    server.sockets.cut();
    miss();
  },
};

test.for(Object.entries(ABSENCES))(
  "after %s one finds the first missed message, and none is read unseen",
  async ([, beAbsent], { server, openPerson }) => {
    const { id } = server.createGroup({ ...GROUP, history: 30 });
    const { page } = await openPerson(pavel);
    await openChat(page, GROUP.title);
    // The connection has had an event to ask after.
    const last = server.post(marina.id, id, "До завтра");
    await expect.poll(() => topOf(page, last.id)).not.toBeNull();
    await expect.poll(() => unreadOnServer(server, id)).toBe(0);

    const missed: Message[] = [];
    await beAbsent(page, server, () => {
      for (let count = 0; count < 40; count++) missed.push(server.post(marina.id, id, "Пока вас не было"));
      return missed;
    });
    // Those on the screen.
    await expect.poll(() => unreadOnServer(server, id), { timeout: 15_000 }).toBeLessThan(40);
    expect(await topOf(page, missed[0]?.id)).not.toBeNull();
    expect(await unreadOnServer(server, id)).toBeGreaterThan(20);
  },
);

test("the press on the way down that brings the window forward leads to the first missed message", async ({
  server,
  openPerson,
}) => {
  const { id } = server.createGroup({ ...GROUP, history: 30 });
  const { page } = await openPerson(pavel);
  await openChat(page, GROUP.title);
  await turnAway(page, true);
  const missed = Array.from({ length: 40 }, () => server.post(marina.id, id, "Пока вас не было"));
  await page.getByRole("button", { name: "К последним сообщениям" }).hover();
  await page.mouse.down();
  await turnAway(page, false);
  await page.waitForTimeout(100);
  await page.mouse.up();
  await expect.poll(() => topOf(page, missed[0]?.id)).not.toBeNull();
  expect(await unreadOnServer(server, id)).toBeGreaterThan(20);
});

test("a photo or a poll that was just sent is in sight, whatever has come while one wrote it", async ({
  server,
  openPerson,
}) => {
  const { id } = server.createGroup({ ...GROUP, history: 30 });
  const { page } = await openPerson(pavel);
  await openChat(page, GROUP.title);
  const miss = async () => {
    const missed = Array.from({ length: 40 }, () => server.post(marina.id, id, "Пока вас не было"));
    await page.locator(`[data-message-id="${missed.at(-1)?.id}"]`).waitFor({ state: "attached" });
  };
  await pick(page, "Изображение", [photo("Рассвет.jpg")]);
  await named(page, "Отправить · 1").waitFor();
  await miss();
  await page.keyboard.insertText("Вот он");
  await page.keyboard.press("Enter");
  await expect.poll(() => server.messages(id).at(-1)?.body).toBe("Вот он");
  await bubbles(page, "Вот он").waitFor();
  await expect.poll(() => topOf(page, server.messages(id).at(-1)?.id)).not.toBeNull();

  await openPollComposer(page);
  for (const text of ["Едем?", "Да", "Нет"]) {
    await page.keyboard.insertText(text);
    await page.keyboard.press("Tab");
  }
  await miss();
  await named(page, "Создать опрос").click();
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await expect.poll(() => topOf(page, server.messages(id).at(-1)?.id)).not.toBeNull();
});

test("Tab reaches a message, and the menu key opens its menu and gives the focus back", async ({
  server,
  openPerson,
}) => {
  const { id } = server.createGroup({ ...GROUP, history: 2 });
  server.post(pavel.id, id, "Последнее");
  const { page } = await openPerson(pavel);
  await openChat(page, GROUP.title);
  const focusedRow = () => page.evaluate(() => document.querySelector(".messageRow:focus")?.textContent ?? "");
  for (let step = 0; step < 8 && !(await focusedRow()); step++) await page.keyboard.press("Shift+Tab");
  expect(await focusedRow()).toContain("Последнее");

  await page.keyboard.press("ArrowUp");
  await page.keyboard.press("ContextMenu");
  await page.getByRole("menuitem", { name: "Ответить" }).waitFor();
  await page.keyboard.press("Escape");
  await expect.poll(focusedRow).toContain("Сообщение 2");

  await page.keyboard.press("Escape");
  await page.keyboard.press("ContextMenu");
  await page.getByRole("menuitem", { name: "Ответить" }).waitFor();
});

test("a list that could not be loaded is not made up of the chats that events bring", async ({
  server,
  openPerson,
}) => {
  const refusal = server.faults.refuse("GET /v1/conversations", { status: 500 });
  const { page } = await openPerson(pavel);
  const failure = page.getByText("Список чатов недоступен");
  await failure.waitFor();
  await expect.poll(() => server.sockets.count(pavel.id)).toBe(1);
  const { id } = server.createGroup(GROUP);
  // More than the chats of the space's folders, which are counted too.
  for (let count = 0; count < 20; count++) server.post(marina.id, id, "Новое");
  await expect.poll(() => page.title()).toMatch(/^\(2\d\)/);
  expect([await failure.isVisible(), await page.locator(".chatRow").count()]).toEqual([true, 0]);

  refusal.remove();
  await page.getByRole("button", { name: "Повторить" }).click();
  await chatRow(page, GROUP.title).waitFor();
});

test("whoever has read to the end without a network stays there", async ({ server, openPerson }) => {
  const { id } = server.createGroup({ ...GROUP, history: 60, unread: 40 });
  const { page } = await openPerson(pavel);
  await openChat(page, GROUP.title);
  server.goOffline();
  await page.getByRole("button", { name: "К последним сообщениям" }).click();
  const last = server.messages(id).at(-1)?.id;
  await expect.poll(() => topOf(page, last)).not.toBeNull();
  // The list is asked for every four seconds now.
  await page.waitForTimeout(6000);
  expect(await topOf(page, last)).not.toBeNull();
});
