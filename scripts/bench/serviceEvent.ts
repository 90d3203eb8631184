/*
 * Measures the page's main-thread work when one request changes in a long queue, against the work
 * of reading whole lists again. Both samplers share one page, one meter and one server, and each
 * rests before it measures, so that work left from the previous turn has died down. The change is
 * made on the server by another person and reaches the page by itself, while the floor is fetched
 * by the page. Each sampler leaves a mark on the html element, which is checked before its time is
 * returned.
 */
import assert from "node:assert/strict";
import { setTimeout as sleep } from "node:timers/promises";
import {
  GENERATED_QUEUE,
  generatedRequest,
} from "../../platform/messenger/resources/serviceRequests/generatedRequests.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { createWorkMeter } from "./mainThread.ts";
import { takeTurns, type Figure, type Stage } from "./measurement.ts";
import { openWorkplace } from "./workplace.ts";

const REQUESTS = 1000;
const LINGER_MS = 700;
const PATIENCE_MS = 20_000;

/**
 * A colleague takes one request of a thousand in the queue that is on screen. The floor is fetching and parsing the
 * lists that hold them all, which is how a client without anything better would learn of it.
 */
export async function measureServiceEvent(stage: Stage): Promise<Figure> {
  await using workplace = await openWorkplace(stage, { chats: 50, histories: [5], requests: REQUESTS });
  const { server } = workplace;
  const page = await workplace.openAtChat(0);
  const meter = await createWorkMeter(page);
  await page.locator(".rail").getByText(GENERATED_QUEUE.title).click();
  const { id, title } = generatedRequest(2);
  // The exact match keeps out rows whose titles merely contain this one.
  const row = page.locator(".chatRow", { has: page.getByText(title, { exact: true }) });
  await row.waitFor();
  const chat = `/v1/client-service/conversations/${id}`;
  const folders = `/v1/spaces/${await spaceId()}/folders`;
  const token = server.mintSession(PEOPLE.pavel.id).accessToken;

  async function spaceId(): Promise<string> {
    const { state } = await server.request<{ state: { space_id: string } }>(
      PEOPLE.marina.id,
      `GET /v1/client-service/conversations/${id}/requests`,
    );
    return state.space_id;
  }

  /** A new ticket changes the row's text, and leaves it in its place. */
  async function change(round: number): Promise<number> {
    await sleep(LINGER_MS);
    await page.evaluate(() => {
      const touched = new Set<Element>();
      const observer = new MutationObserver((changes) => {
        for (const { target } of changes) {
          // A change of characters has a text node as its target, which has no closest, so its
          // parent is asked instead. Changes outside any row are passed over, and the set counts a
          // row once however many changes it gets.
          const changed = (target instanceof Element ? target : target.parentElement)?.closest(".chatRow");
          if (changed) touched.add(changed);
        }
        document.documentElement.dataset.touched = String(touched.size);
      });
      const list = document.querySelector(".chatList");
      if (list) observer.observe(list, { subtree: true, childList: true, characterData: true, attributes: true });
    });
    const before = await row.textContent();
    const { ms } = await meter(async () => {
      // The round is part of the title, so each turn gives the row a text that differs from the
      // last.
      await server.request(PEOPLE.marina.id, `POST ${chat}/requests`, { title: `Тикет ${round}` });
    }, LINGER_MS);
    const deadline = Date.now() + PATIENCE_MS;
    // A change slower than the meter's linger gets more time here. The loop ends at the deadline
    // either way, and the assertion after it tells which happened.
    while ((await row.textContent()) === before && Date.now() < deadline) await sleep(LINGER_MS);
    assert.notEqual(await row.textContent(), before, "The change was not shown");
    assert.equal(await page.locator("html").getAttribute("data-touched"), "1", "More than the changed row was redrawn");
    return ms;
  }

  async function readLists(): Promise<number> {
    await sleep(LINGER_MS);
    const { ms } = await meter(
      () =>
        page.evaluate(
          ({ addresses, token }) => {
            // The timer lets evaluate return at once, so the fetching and parsing run as the
            // page's own task and not inside the driver's command.
            setTimeout(async () => {
              const headers = { Authorization: `Bearer ${token}` };
              const answers = await Promise.all(
                addresses.map(async (address) => (await fetch(address, { headers })).json()),
              );
              document.documentElement.dataset.read = String(answers.length);
            });
          },
          { addresses: [folders, "/v1/conversations"], token },
        ),
      LINGER_MS,
    );
    assert.equal(await page.locator("html").getAttribute("data-read"), "2", "The floor read no lists");
    return ms;
  }

  const figure = await takeTurns({ value: change, floor: readLists }, { warmUp: 3, counted: 11 });
  return { ...figure, note: `one of ${REQUESTS} requests, whose row alone is redrawn` };
}
