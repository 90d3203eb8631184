import type { Page } from "playwright";
import { expect } from "vitest";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { test } from "../harness/fixtures.ts";

const GROUP = { title: "Длинная история", memberIds: [PEOPLE.pavel.id, PEOPLE.marina.id] };

/** The numbers of the generated messages that are in the thread, and of those that are on screen. */
function numbersIn(page: Page): Promise<{ all: number[]; visible: number[] }> {
  return page.locator(".threadBody").evaluate((body) => {
    const frame = body.getBoundingClientRect();
    const rows = [...body.querySelectorAll("[data-message-id]")];
    const numberOf = (row: Element) => Number(/>Сообщение (\d+)</.exec(row.innerHTML)?.[1]);
    const isVisible = (row: Element) => {
      const { top, bottom } = row.getBoundingClientRect();
      return row.checkVisibility({ contentVisibilityAuto: true }) && bottom > frame.top && top < frame.bottom;
    };
    return { all: rows.map(numberOf), visible: rows.filter(isVisible).map(numberOf) };
  });
}

/** Scrolls down until a message is on screen, and gives what the thread then holds. */
async function readOnTo(page: Page, number: number): Promise<number[]> {
  await page.locator(".threadBody").hover();
  const hasPassed = async () => {
    await page.mouse.wheel(0, 5000);
    return (await numbersIn(page)).visible.some((shown) => shown >= number);
  };
  await expect.poll(hasPassed, { timeout: 30_000 }).toBe(true);
  return (await numbersIn(page)).all;
}

function gapsIn(numbers: number[]): number[] {
  return numbers.filter((number, index) => index > 0 && number - 1 !== numbers[index - 1]);
}

test("a chat with more unread than a page opens at the first one and reads on to the end", async ({
  server,
  openPerson,
}) => {
  const { id } = server.createGroup({ ...GROUP, history: 260, unread: 160 });
  const { page } = await openPerson(PEOPLE.pavel);
  const row = page.locator(".chatRow", { hasText: GROUP.title });
  await row.click();
  await expect.poll(async () => (await numbersIn(page)).visible).toContain(101);

  server.post(PEOPLE.marina.id, id, "Сообщение 261");
  expect(gapsIn(await readOnTo(page, 261))).toEqual([]);
  await row.getByLabel(/Непрочитанных/).waitFor({ state: "detached" });
});

test("a link opens an old message, and scrolling on from it skips nothing", async ({ server, openPerson }) => {
  const { id } = server.createGroup({ ...GROUP, history: 400 });
  const linked = server.messages(id)[59];
  const { page } = await openPerson(PEOPLE.pavel, { path: `/?conversation=${id}&message=${linked?.id}` });
  await page.locator("[data-highlighted]").getByText("Сообщение 60").waitFor();

  const held = await readOnTo(page, 130);
  expect([held.includes(115), gapsIn(held)]).toEqual([true, []]);
});
