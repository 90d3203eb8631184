import { openCallWorkplace, openMessengerCallee, waitForBothPictures } from "./calling.ts";
import { compareKeystrokes } from "./keystrokes.ts";
import type { Figure, Stage } from "./measurement.ts";
import { openChat } from "./workplace.ts";

/** A keystroke with a video call in the corner, beside one with no call. What the call does meanwhile counts too. */
export async function measureTypingInCall(stage: Stage): Promise<Figure> {
  await using callee = await openMessengerCallee(stage);
  await using quiet = await openCallWorkplace(stage);
  const floorPage = await quiet.openAtChat(0);
  await callee.answer();
  await waitForBothPictures(callee.page);
  await openChat(callee.page, 0);
  const frame = callee.page.locator(".miniFrameHeader");
  await frame.waitFor();
  const figure = await compareKeystrokes(callee.page, floorPage);
  await frame.waitFor();
  return figure;
}
