import assert from "node:assert/strict";
import type { Page } from "playwright";
import { createWorkMeter } from "./mainThread.ts";
import { takeTurns, type Figure, type Sampler, type Stage } from "./measurement.ts";
import { openWorkplace } from "./workplace.ts";

const FEW_EMOJI = 200;
/** Past the end of the popover's fading in. */
const LINGER_MS = 300;

/** Opening the picker again with the whole catalogue, beside the same picker with 200 emoji. */
export async function measureEmoji(stage: Stage): Promise<Figure> {
  await using workplace = await openWorkplace(stage, { chats: 50, histories: [20] });
  const [whole, few] = await Promise.all([workplace.openAtChat(0), workplace.openAtChat(0)]);
  await shortenCatalogue(few);
  const [value, floor] = [await opener(whole), await opener(few)];
  assert(value.height > 10 * floor.height, "The floor's catalogue was not shortened");
  assert.equal(value.drawn, floor.drawn, "The two pickers do not draw the same emoji");
  return await takeTurns({ value: value.sample, floor: floor.sample }, { warmUp: 2, counted: 11 });
}

/** The table arrives as JSON when the picker first opens. */
function shortenCatalogue(page: Page): Promise<void> {
  return page.evaluate((count) => {
    const { parse } = JSON;
    JSON.parse = (text, reviver) => {
      const value = parse(text, reviver);
      if (value?.[0]?.id !== "smileys") return value;
      JSON.parse = parse;
      return [{ ...value[0], emojis: value[0].emojis.slice(0, count) }];
    };
  }, FEW_EMOJI);
}

async function opener(page: Page): Promise<{ sample: Sampler; height: number; drawn: string }> {
  const measure = await createWorkMeter(page);
  const grid = page.locator(".emojiGrid");
  const toggle = () => page.evaluate(() => document.querySelector<HTMLElement>('button[title^="Эмодзи"]')?.click());
  const opened = () => page.locator(".emojiCell").nth(60).waitFor();

  async function close() {
    await toggle();
    await grid.waitFor({ state: "detached" });
  }

  await toggle();
  await opened();
  const seen = await grid.evaluate(({ scrollHeight, textContent }) => ({ height: scrollHeight, drawn: textContent }));
  await close();

  async function sample() {
    const { ms } = await measure(toggle, LINGER_MS);
    await opened();
    await close();
    return ms;
  }
  return { ...seen, sample };
}
