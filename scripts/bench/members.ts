import assert from "node:assert/strict";
import { setTimeout as sleep } from "node:timers/promises";
import { generatedChat } from "../../platform/messenger/sample/generated.ts";
import { createWorkMeter, stopWatchingNetwork } from "./mainThread.ts";
import { takeTurns, type Figure, type Stage } from "./measurement.ts";
import { openChat, openWorkplace } from "./workplace.ts";

const SIZES = [5000, 50];
const DETAILS_REQUEST = "GET /v1/conversations/:id/group";
const LINGER_MS = 500;

/**
 * The main thread's work from the server's answer to the finished page of a group: reading the answer, ordering the
 * members, who arrive in the order in which they joined, and drawing a window full of them.
 */
export async function measureMembers(stage: Stage): Promise<Figure> {
  await using workplace = await openWorkplace(stage, { chats: 50, histories: [5, 5], crowds: SIZES });
  const { server } = workplace;
  const page = await workplace.openAtChat(0);
  await stopWatchingNetwork(page);
  const meter = await createWorkMeter(page);
  const drawn = new Set<number>();

  async function sample(chat: number): Promise<number> {
    await openChat(page, chat);
    const held = server.faults.hold(DETAILS_REQUEST);
    await page.getByRole("button", { name: `Открыть данные: ${generatedChat(chat).title}` }).dispatchEvent("click");
    await held.next();
    await sleep(LINGER_MS);
    const { ms } = await meter(() => held.remove(), LINGER_MS);
    const rows = await page.locator(`.virtualRows > [aria-setsize="${SIZES[chat]}"]`).count();
    assert(rows > 0, "The members were not shown within the time that was measured");
    drawn.add(rows);
    return ms;
  }

  const figure = await takeTurns({ value: () => sample(0), floor: () => sample(1) }, { warmUp: 3, counted: 11 });
  assert.equal(drawn.size, 1, "The two pages drew different numbers of rows");
  return { ...figure, note: `${SIZES.join(" members beside ")}; both draw ${[...drawn].join()} rows` };
}
