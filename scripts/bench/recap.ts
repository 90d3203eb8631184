import assert from "node:assert/strict";
import type { MeetingRecap, RecapTurn } from "../../client/records/recap.ts";
import { openPerson } from "../../e2e/harness/browser.ts";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { startMessengerServer } from "../../platform/messenger/server.ts";
import { createWorkMeter } from "./mainThread.ts";
import { takeTurns, type Figure, type Stage } from "./measurement.ts";

const SECONDS_A_TURN = 4;
const PLAYED_SECONDS = 3;

/** The main thread's work for a second of a recording that the transcript goes along with: three hours, ten minutes. */
export async function measureRecap({ browser, clientDir }: Stage): Promise<Figure> {
  const server = await startMessengerServer({ clientDir, answers: false });
  const shown: string[] = [];

  async function prepare(minutes: number): Promise<() => Promise<number>> {
    const { page } = await openPerson(browser, server, PEOPLE.pavel);
    await page.route("**/recap", async (route) => {
      const response = await route.fetch();
      await route.fulfill({ response, json: withLength((await response.json()) as MeetingRecap, minutes) });
    });
    await page.locator(".chatRowHead strong", { hasText: CHATS.pilot.title }).click();
    const press = (name: string) => page.getByRole("button", { name, exact: true }).dispatchEvent("click");
    await press("Открыть расшифровку");
    await press("Расшифровка");
    await press("Следовать за записью");
    const meter = await createWorkMeter(page);
    return async () => {
      await press("Воспроизвести запись");
      const { ms } = await meter(() => undefined, PLAYED_SECONDS * 1000);
      await press("Приостановить запись");
      shown.push(await page.locator(".turn[aria-current]").innerText());
      return ms / PLAYED_SECONDS;
    };
  }

  try {
    const samplers = { value: await prepare(180), floor: await prepare(10) };
    const figure = await takeTurns(samplers, { warmUp: 2, counted: 12 });
    assert(new Set(shown).size > 2, "The transcript stood still");
    return { ...figure, note: "a transcript of three hours beside one of ten minutes" };
  } finally {
    for (const context of browser.contexts()) await context.close();
    await server.close();
  }
}

/** The recording is short, so it is a stretch from the middle: what was said around it has no times. */
function withLength(recap: MeetingRecap, minutes: number): MeetingRecap {
  const around = (minutes * 60) / SECONDS_A_TURN - recap.turns.length;
  const talk = (side: string) =>
    Array.from({ length: around / 2 }, (_, index): RecapTurn => {
      const { speaker, text } = recap.turns[index % recap.turns.length] ?? { speaker: "", text: "" };
      return { id: `${side}-${index}`, speaker, text };
    });
  return { ...recap, turns: [...talk("before"), ...recap.turns, ...talk("after")] };
}
