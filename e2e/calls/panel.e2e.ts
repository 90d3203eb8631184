/*
 * Walks through one video call in the messenger's own panel: muting, sharing a screen, inviting
 * timur and watching marina's screen in full. The page is pavel's, while the server plays the
 * others. Steps build on each other, since his microphone and camera stay off to the end and the
 * final media check counts on it.
 */
import { expect } from "vitest";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { expectMedia, liveCaptures, usesExternalMedia, watchMedia } from "../harness/callMedia.ts";
import { test } from "../harness/fixtures.ts";
import { answerRingingCall } from "./panelPage.ts";

const { pavel, marina, timur } = PEOPLE;
const PATIENT = { timeout: 20_000 };

test.skipIf(usesExternalMedia)(
  "during a call one mutes, shows a screen, adds a colleague and watches her screen in full",
  async ({ server, openPerson }) => {
    // Rings before the page is opened, as answerRingingCall expects.
    await server.calls.start(marina.id, pavel.id, "video");
    const { page } = await openPerson(pavel, { viewport: { width: 1440, height: 900 } });
    const press = (name: string) => page.getByRole("button", { name, exact: true }).click();
    const captures = () => expect.poll(() => liveCaptures(page), PATIENT);
    const fullscreen = () => expect.poll(() => page.evaluate(() => document.fullscreenElement !== null), PATIENT);
    await watchMedia(page);
    await answerRingingCall(page);
    await expectMedia(page, { sound: true, pictures: 1 });

    await press("Выключить микрофон");
    await press("Выключить видео");
    await captures().toEqual([]);
    await press("Показ экрана");
    await page.locator(".shareFrame", { hasText: "Вы" }).waitFor();
    await captures().toEqual(["screen"]);
    await press("Остановить показ");
    await captures().toEqual([]);

    await press("Добавить участника");
    await page.getByRole("checkbox", { name: timur.name }).check();
    // count() does not wait, so it has to come after timur's checkbox, whose presence proves that
    // the list is drawn.
    expect(await page.getByRole("checkbox", { name: PEOPLE.vera.name }).count()).toBe(0);
    await press("Пригласить");
    // timur must have a current call before the server can answer it for him.
    await expect.poll(() => server.calls.current(timur.id), PATIENT).toBeDefined();
    await server.calls.answer(timur.id, { video: false });
    await page.getByRole("button", { name: `Закрепить: ${timur.name}` }).waitFor();

    await server.calls.shareScreen(marina.id, true);
    await page.locator(".shareFrame", { hasText: marina.name }).waitFor();
    await page.locator(".shareFrame").dblclick();
    await fullscreen().toBe(true);
    await press("Настройки звука");
    await page.getByRole("group", { name: "Микрофон" }).getByRole("button", { pressed: true }).waitFor();
    // Ending the share must also end full screen, with no key pressed by the viewer.
    await server.calls.shareScreen(marina.id, false);
    await fullscreen().toBe(false);
    // One picture remains, from marina's camera, because her screen is gone and timur answered
    // without video.
    await expectMedia(page, { sound: false, pictures: 1 });
  },
);
