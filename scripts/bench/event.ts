import assert from "node:assert/strict";
import { setTimeout as sleep } from "node:timers/promises";
import { PEOPLE, type SampleChat } from "../../platform/messenger/sample/facts.ts";
import { generatedChat } from "../../platform/messenger/sample/generated.ts";
import { createWorkMeter } from "./mainThread.ts";
import { takeTurns, type Figure, type Sampler, type Stage } from "./measurement.ts";
import { openWorkplace, type Workplace } from "./workplace.ts";

/** Twice this is longer than events are held back to be shown together, so each one is drawn on its own. */
const LINGER_MS = 60;
const PATIENCE_MS = 20_000;
const CHATS_IN_TURN = 30;

/** An incoming message that brings a chat from the end of the list to its top, in a long list and in a short one. */
export async function measureEvent(stage: Stage, folders = 0): Promise<Figure> {
  await using places = new AsyncDisposableStack();
  const listOf = async (chats: number) =>
    incomingMessages(places.use(await openWorkplace(stage, { chats, histories: [80], folders })), chats, folders);
  // With the saved messages 51 chats: the smallest list of which only the rows on screen are in the document.
  return await takeTurns({ value: await listOf(4999), floor: await listOf(50) }, { warmUp: 10, counted: 41 });
}

async function incomingMessages(workplace: Workplace, chats: number, folders: number): Promise<Sampler> {
  const { server } = workplace;
  const page = await workplace.openAtChat(0);
  const measure = await createWorkMeter(page);
  const topRowText = () => page.evaluate(() => document.querySelector('[aria-posinset="1"]')?.textContent ?? "");
  await page
    .locator(`.chatList [aria-setsize="${chats + 1}"]`)
    .first()
    .waitFor();
  await page.waitForFunction((count) => document.querySelectorAll(".railSpaces > button").length === count, folders);
  const { conversations } = await server.request<{ conversations: SampleChat[] }>(
    PEOPLE.marina.id,
    "GET /v1/conversations",
  );
  const groups = conversations
    .filter(({ id }) => id !== generatedChat(0).id)
    .slice(-CHATS_IN_TURN)
    .reverse();

  return async (round) => {
    const chat = groups[round % groups.length];
    assert(chat);
    const body = `Новое сообщение номер ${round}`;
    const { ms, layouts } = await measure(async () => {
      server.post(PEOPLE.marina.id, chat.id, body);
      const deadline = Date.now() + PATIENCE_MS;
      do await sleep(LINGER_MS);
      while (!(await topRowText()).includes(body) && Date.now() < deadline);
    }, LINGER_MS);
    const shown = await topRowText();
    assert(shown.includes(chat.title) && shown.includes(body), `The chat did not come to the top: ${shown}`);
    assert(layouts > 0, "The list was not drawn while its work was counted");
    return ms;
  };
}
