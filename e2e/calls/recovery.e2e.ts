/*
 * Takes one audio call through a failed join, a lost network and a mute made offline. The steps
 * share one page and one call, so each relies on the state that the previous one left. Every
 * outage within the call is first confirmed by lost sound, then lifted.
 */
import type { Page } from "playwright";
import { describe, expect } from "vitest";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { capturedTracks, expectMedia, liveCaptures, usesExternalMedia, watchMedia } from "../harness/callMedia.ts";
import { chatRow } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";

const { pavel, marina } = PEOPLE;
const PATIENT = { timeout: 30_000 };

async function press(page: Page, name: string) {
  await page.locator(".activeRoomSurface").hover();
  await page.getByRole("button", { name, exact: true }).click();
}

// Марина returns the caller's voice, so sound that arrives has made the way in both directions.
describe.skipIf(usesExternalMedia)("a call in trouble", () => {
  test("says what to do about an unreachable server, and outlives a lost network", async ({ openPerson, server }) => {
    const { page } = await openPerson(pavel);
    await watchMedia(page);
    await chatRow(page, marina.name).waitFor();
    await expect.poll(() => server.sockets.count(pavel.id), PATIENT).toBe(1);
    await server.calls.start(marina.id, pavel.id, "audio");

    // Offline before the answer, so the join itself fails and not a call that is already running.
    await server.media.goOffline();
    await press(page, "Принять");
    await page.getByText("Нет связи с сервером звонков").waitFor();
    // A failed join must not leave the microphone running. Having no captured tracks passes as
    // well as having ended ones.
    expect((await capturedTracks(page)).filter(({ state }) => state !== "ended")).toEqual([]);
    await server.media.goOnline();
    await press(page, "Подключиться заново");
    await expectMedia(page, { sound: true });

    await server.media.goOffline();
    // Silence is awaited before the network returns; otherwise the sound heard next could be from
    // before the cut.
    await expectMedia(page, { sound: false });
    await server.media.goOnline();
    await expectMedia(page, { sound: true });

    // A mute that is made while the network is away holds when it is back.
    await server.media.goOffline();
    await expectMedia(page, { sound: false });
    await press(page, "Выключить микрофон");
    await server.media.goOnline();
    // marina is a member too, so pavel is found by the start of his identity. The result is
    // undefined until he is back in the room, which keeps the poll going.
    const ownTracks = async () =>
      (await server.media.members()).find(({ identity }) => identity.startsWith(pavel.id))?.tracks;
    await expect.poll(ownTracks, PATIENT).toMatchObject([{ source: "microphone", muted: true }]);
    expect(await liveCaptures(page)).toEqual([]);
    // The mute must be reversible: sound returning shows that the microphone is captured and sent
    // again.
    await press(page, "Включить микрофон");
    await expectMedia(page, { sound: true });
  });
});
