/*
 * Checks that camera and screen sharing work in a call and recover when something breaks, in the
 * browser and in the desktop app. Two views are compared throughout: which captures are live in
 * the page, and which sources the media server really receives packets from. A call is answered
 * with the microphone alone, and the pictures are then switched on one by one. The order of the
 * steps counts, since each list of sources is the full set expected at that moment.
 */
import { join } from "node:path";
import type { Page } from "playwright";
import { describe, expect } from "vitest";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import type { MessengerServer } from "../../platform/messenger/server.ts";
import { ROOT } from "../../scripts/buildClient.ts";
import { capturedTracks, liveCaptures, usesExternalMedia, watchMedia } from "../harness/callMedia.ts";
import { clickAndLeave, test } from "../harness/desktop.ts";

type CapturingWindow = Window & { lastScreen?: MediaStreamTrack };

const { pavel, marina } = PEOPLE;
// Without a graphics card a busy machine needs long to start an effect.
const PATIENT = { timeout: 60_000 };
const PICTURE = join(ROOT, "client/calls/engine/effects/testing/portrait.jpg");

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
// The call's controls fade while the pointer rests.
const press = (page: Page, name: string) => button(page, name).press("Enter");
const captures = (page: Page) => expect.poll(() => liveCaptures(page), PATIENT);

/** The sources of which packets have reached the media server. */
function onAir(server: MessengerServer) {
  return expect.poll(async () => {
    // A track counts once packets have arrived, and the microphone is left out. With a camera at
    // 40 packets, a screen at 0 and a microphone at 90 the result is ["camera"].
    const tracks = (await server.media.members(pavel.id)).flatMap((member) => member.tracks);
    return tracks.flatMap(({ source, packets }) => (packets > 0 && source !== "microphone" ? source : []));
  }, PATIENT);
}

async function answerCall(page: Page, server: MessengerServer) {
  await watchMedia(page);
  await page.evaluate(() => {
    const devices = navigator.mediaDevices;
    const screen = devices.getDisplayMedia.bind(devices);
    // Wraps the browser's screen capture to keep hold of its latest video track, so that a test
    // can end it from outside. This must be in place before anything is shared.
    devices.getDisplayMedia = async (asked) => {
      const stream = await screen(asked);
      (window as CapturingWindow).lastScreen = stream.getVideoTracks()[0];
      return stream;
    };
  });
  // The call is started only when the page has its connection, or the ringing could pass it by.
  await expect.poll(() => server.sockets.count(pavel.id), PATIENT).toBe(1);
  await server.calls.start(marina.id, pavel.id, "audio");
  await button(page, "Принять").click();
  await button(page, "Выключить микрофон").waitFor();
}

async function openVideoSettings(page: Page) {
  await button(page, "Открыть профиль").click();
  await page.getByRole("button", { name: "Звонки и видео" }).press("Enter");
}

describe.skipIf(usesExternalMedia)("camera and screen", () => {
  test("both survive a lost connection, and an effect that cannot load closes the camera", async ({
    openPerson,
    server,
  }) => {
    const { page } = await openPerson(pavel);
    await answerCall(page, server);
    await press(page, "Включить видео");
    await onAir(server).toEqual(["camera"]);
    await press(page, "Показ экрана");
    await onAir(server).toEqual(["camera", "screen_share"]);

    // Counts how often a text occurs in everything reported so far: splitting at two occurrences
    // gives three pieces, and 3 - 1 = 2.
    const reported = (text: string) =>
      JSON.stringify(server.requests("POST /v1/call-quality-events")).split(text).length - 1;
    for (const disturb of [
      () => server.media.unpublish(pavel.id, "screen_share"),
      () => server.media.cutSocket(pavel.id),
    ]) {
      // The count is taken before the disturbance and has to grow after it. Otherwise the check of
      // the sources could pass on tracks that have not been lost yet.
      const losses = reported("unexpected_stop");
      await disturb();
      await expect.poll(() => reported("unexpected_stop"), PATIENT).toBeGreaterThan(losses);
      await onAir(server).toEqual(expect.arrayContaining(["camera", "screen_share"]));
    }
    await press(page, "Остановить показ");
    await onAir(server).toEqual(["camera"]);
    // One single screen track in the whole call means that both recoveries published the same
    // capture again, without asking for the screen anew.
    expect((await capturedTracks(page)).filter(({ source }) => source === "screen")).toEqual([
      { source: "screen", state: "ended" },
    ]);

    // The model for the blur is cut off before the effect is chosen. The camera must then close
    // entirely and not go on without the effect, so only the microphone stays live.
    await page.route("**/selfie_segmenter.tflite", (route) => route.abort());
    await openVideoSettings(page);
    await page.getByRole("radio", { name: "Размытие" }).press("Space");
    await press(page, "Вернуться к звонку");
    await page.getByText("Не удалось применить видеоэффект").waitFor();
    await captures(page).toEqual(["microphone"]);
    await onAir(server).toEqual([]);
  });

  test("the desktop shares what its picker chose, takes it again unasked, and has the model for an own picture", async ({
    openDesktop,
    server,
  }) => {
    const { app, main } = await openDesktop(pavel);
    const { page } = main;
    page.setDefaultTimeout(PATIENT.timeout);
    await openVideoSettings(page);
    await page.getByLabel("Загрузить фон").setInputFiles(PICTURE);
    await page.getByRole("button", { name: "Пользовательский фон" }).click();
    await answerCall(page, server);

    await press(page, "Показ экрана");
    await clickAndLeave(button((await app.window(/^data:/)).page, "Экран 2"));
    await onAir(server).toEqual(["screen_share"]);
    await page.evaluate(() => {
      const { lastScreen } = window as CapturingWindow;
      // Stopping a track from script does not fire its "ended" event, so the event is sent by
      // hand. To the app it then looks as if the system had ended the capture.
      lastScreen?.stop();
      lastScreen?.dispatchEvent(new Event("ended"));
    });
    await captures(page).toEqual(["microphone", "screen"]);
    await press(page, "Остановить показ");
    await captures(page).toEqual(["microphone"]);

    await press(page, "Включить видео");
    await onAir(server).toEqual(["camera"]);
    // Names the class of each shown video track. A plain camera would be a MediaStreamTrack, while
    // a generator means that the frames have passed through the effect; videos without a stream
    // add nothing to the list.
    const shownTrackKinds = () =>
      page.locator("video").evaluateAll((videos: HTMLVideoElement[]) => {
        return videos.flatMap(
          ({ srcObject }) => (srcObject as MediaStream | null)?.getVideoTracks()[0]?.constructor.name ?? [],
        );
      });
    await expect.poll(shownTrackKinds, PATIENT).toEqual(["MediaStreamTrackGenerator"]);
    expect(await page.getByText("Не удалось применить видеоэффект").count()).toBe(0);
    await press(page, "Выйти");
    await captures(page).toEqual([]);
  }, 180_000);
});
