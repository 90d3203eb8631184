import type { Page } from "playwright";
import { expect } from "vitest";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { expectMedia, watchMedia } from "../harness/callMedia.ts";
import { chatRow, openChat } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";
import { button } from "../harness/screen.ts";

const { pavel, marina } = PEOPLE;
const PATIENT = { timeout: 90_000 };

async function press(page: Page, name: string) {
  await page.locator(".activeRoomSurface").hover();
  await button(page, name).click();
}

/** Of the picture of Павел, who alone has a camera on. His own page shows what is captured. */
const heightOf = (page: Page) =>
  page
    .locator(".participantTileHasVideo video")
    .evaluate((video: HTMLVideoElement) => video.videoHeight, null, PATIENT);

test(
  "from the answer on a picture is as large as its tile, and it stays while nobody speaks",
  { timeout: 240_000 },
  async ({ openPerson, server }) => {
    const { page: his } = await openPerson(pavel);
    const { page: hers } = await openPerson(marina);
    for (const page of [his, hers]) await watchMedia(page);
    await chatRow(his, marina.name).waitFor();
    await expect.poll(() => server.sockets.count(pavel.id), PATIENT).toBe(1);
    await openChat(hers, pavel.name);
    await button(hers, "Начать аудиозвонок").click();
    await button(his, "Принять").click();
    await press(his, "Включить видео");

    // The line is not known yet, so the capture is small: all of it arrives, and not only at first.
    await expect.poll(async () => [await heightOf(his), await heightOf(hers)], PATIENT).toEqual([360, 360]);
    for (const page of [his, hers]) await press(page, "Выключить микрофон");
    await expectMedia(hers, { sound: false, pictures: 1 });
    await expect.poll(() => heightOf(hers), PATIENT).toBe(360);
    await expect.poll(() => heightOf(his), PATIENT).toBe(1080);
    await expectMedia(hers, { sound: false, pictures: 1 });
  },
);
