import { compareKeystrokes } from "./keystrokes.ts";
import type { Figure, Stage } from "./measurement.ts";
import { openWorkplace, scrollThroughHistory } from "./workplace.ts";

const MESSAGES = 80;

/** A keystroke in an ordinary chat with all its messages drawn, beside one in a copy of that page without scripts. */
export async function measureTyping(stage: Stage): Promise<Figure> {
  await using workplace = await openWorkplace(stage, { chats: 50, histories: [MESSAGES] });
  const page = await workplace.openAtChat(0);
  await scrollThroughHistory(page, MESSAGES);
  const copy = await workplace.openCopy(page);
  await copy.locator(".threadBody").evaluate((body) => body.scrollTo({ top: body.scrollHeight }));
  return await compareKeystrokes(page, copy);
}
