/*
 * Opens a large and a small space in turn in one window and adds up the main thread's work for
 * each. Every measurement holds the roster request on the server, starts the work, and lets the
 * answer go once the request has been met, so the work before and after the answer falls within
 * one metered stretch. The page goes back to the list after each opening, which leaves it ready
 * for the next turn.
 */
import assert from "node:assert/strict";
import { setTimeout as sleep } from "node:timers/promises";
import type { SpaceRoster } from "../../client/records/space.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { generatedSpace } from "../../platform/messenger/sample/generated.ts";
import { createWorkMeter } from "./mainThread.ts";
import { takeTurns, type Figure, type Stage } from "./measurement.ts";
import { openWorkplace } from "./workplace.ts";

const SIZES = [5000, 50];
const ROSTER_REQUEST = "GET /v1/spaces/:id/members";
const LINGER_MS = 700;

/**
 * The main thread's work from the press on a space to its finished page. The floor is the page of a small space, and
 * then the least that the large roster needs: fetching, parsing and sorting it.
 */
export async function measureSpacePage(stage: Stage): Promise<Figure> {
  await using workplace = await openWorkplace(stage, { chats: 50, histories: [5], spaces: SIZES });
  const { server } = workplace;
  const page = await workplace.openAtChat(0);
  const meter = await createWorkMeter(page);
  const large = {
    address: `/v1/spaces/${generatedSpace(0).id}/members`,
    token: server.mintSession(PEOPLE.pavel.id).accessToken,
  };
  // A set, so equal counts from all the turns leave a single entry.
  const drawn = new Set<number>();

  /** The work begins in a timer of the page, since that of the driver's own commands is not counted. */
  async function measure(start: () => Promise<unknown>): Promise<number> {
    // The hold is placed before the start, or the request could pass before anyone waits for it.
    const held = server.faults.hold(ROSTER_REQUEST);
    const { ms } = await meter(async () => {
      await start();
      await held.next();
      held.remove();
    }, LINGER_MS);
    return ms;
  }

  async function open(space: number): Promise<number> {
    // The button is looked up before the meter runs, so that the search for it is not measured.
    const entry = await page
      .locator(".rail")
      .getByRole("button", { name: generatedSpace(space).title })
      .elementHandle();
    await sleep(LINGER_MS);
    const ms = await measure(() => entry.evaluate((button: HTMLElement) => void setTimeout(() => button.click())));
    // The rows state the size of the whole list, 5000 or 50, so rows of the other space cannot
    // pass for these.
    const rows = await page.locator(`.virtualRows > [aria-setsize="${SIZES[space]}"]`).count();
    assert(rows > 0, "The members were not shown within the time that was measured");
    drawn.add(rows);
    await page.getByRole("button", { name: "Назад к списку" }).dispatchEvent("click");
    return ms;
  }

  async function readBare(): Promise<number> {
    await sleep(LINGER_MS);
    const ms = await measure(() =>
      page.evaluate(({ address, token }) => {
        setTimeout(async () => {
          const reply = await fetch(address, { headers: { Authorization: `Bearer ${token}` } });
          const { members = [] } = (await reply.json()) as SpaceRoster;
          // One collator serves the whole sort, which is cheaper than localeCompare with a locale
          // for each pair.
          const { compare } = new Intl.Collator("ru");
          members.sort((a, b) => compare(a.user?.display_name ?? "", b.user?.display_name ?? ""));
          document.documentElement.dataset.sorted = String(members.length);
        });
      }, large),
    );
    // The mark is set after the sort, so 5000 here means that the roster was fetched, parsed and
    // sorted.
    assert.equal(await page.locator("html").getAttribute("data-sorted"), String(SIZES[0]), "The floor read no roster");
    return ms;
  }

  const figure = await takeTurns(
    { value: () => open(0), floor: async () => (await open(1)) + (await readBare()) },
    { warmUp: 2, counted: 7 },
  );
  // Equal rows make the two openings comparable: what differs is the size of the roster, not the
  // amount drawn.
  assert.equal(drawn.size, 1, "The two pages drew different numbers of rows");
  return { ...figure, note: `${SIZES.join(" members beside ")}; both draw ${[...drawn].join()} rows` };
}
