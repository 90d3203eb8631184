/*
 * Runs calls in the desktop app across its main window, the compact window, the tray menu and
 * notifications, and at the end tries the separate video player. The main window does the
 * capturing and plays the sound even when it is hidden, while the compact one shows pictures and
 * passes on what is pressed. So the tests press buttons in one window and look for the effect in
 * the other, as well as on the media server. Most waits poll with a long limit, because each
 * change has to travel between windows.
 */
import { readFileSync } from "node:fs";
import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { capturedTracks, expectMedia, liveCaptures, usesExternalMedia, watchMedia } from "../harness/callMedia.ts";
import { chatRow, clickAndLeave, type DesktopWindow, MINI_WINDOW, test } from "../harness/desktop.ts";

/**
 * The function exists only while a camera request is waiting for its answer, so its presence tells
 * that a prompt is open.
 */
type PromptingWindow = Window & { answerPrompt?: (isAllowed: boolean) => Promise<void> };

const { pavel, marina } = PEOPLE;
const PATIENT = { timeout: 30_000 };
const PICKER = /^data:/;
const CLIP = new URL("../../platform/messenger/resources/attachments/samples/card-promo.mp4", import.meta.url);

const button = ({ page }: DesktopWindow, name: string) => page.getByRole("button", { name, exact: true });
const captures = ({ page }: DesktopWindow) => expect.poll(() => liveCaptures(page), PATIENT);
/**
 * A window that is gone has no state and counts as not visible.
 */
const isVisible = (window: DesktopWindow) => expect.poll(async () => (await window.state())?.visible ?? false, PATIENT);

test.skipIf(usesExternalMedia)(
  "with the main window in the tray, a call is answered, watched, muted and ended in the compact one",
  async ({ server, openDesktop }) => {
    const { app, main } = await openDesktop(pavel);
    const { controls } = app;
    await watchMedia(main.page);
    // Closing puts the main window in the tray while its page goes on running, which is why its
    // captures can still be read below.
    await controls.closeWindow(main.id);
    await server.calls.start(marina.id, pavel.id, "video");

    const mini = await app.window(MINI_WINDOW);
    await watchMedia(mini.page);
    await mini.page.getByRole("heading", { name: marina.name }).waitFor();
    await captures(main).toEqual([]);
    await button(mini, "Видео").click();
    // The answer is pressed in the compact window, but the devices are opened in the main one.
    // Likewise the sound is expected there and the picture here, so the call is not heard twice.
    await captures(main).toEqual(["camera", "microphone"]);
    await expectMedia(main.page, { sound: true });
    await expectMedia(mini.page, { sound: false, pictures: 1 });
    await mini.page.getByText(/^2 участника · \d\d:\d\d$/).waitFor();
    await mini.page.getByRole("region", { name: "Видео звонка" }).getByText(marina.name).waitFor();
    const fetched = await mini.page.evaluate(() => performance.getEntriesByType("resource").map(({ name }) => name));
    // The compact window may load photos but ask the server for nothing else. With the single
    // socket counted below, this shows that it gets its knowledge of the call from the main
    // window.
    expect(fetched.filter((address) => address.includes("/api/") && !address.includes("/photo"))).toEqual([]);
    await mini.page.waitForFunction(() => (document.querySelector("img")?.naturalWidth ?? 0) > 0);
    expect(server.sockets.count(pavel.id)).toBe(1);

    // An impatient second press, made before the main window has answered the first, must not undo it.
    await button(mini, "Выключить микрофон").evaluate((mute: HTMLElement) => {
      // Both clicks run in one go inside the page, so no answer from the main window can arrive
      // between them.
      mute.click();
      mute.click();
    });
    await captures(main).toEqual(["camera"]);
    await button(mini, "Включить микрофон").waitFor();
    await controls.chooseInMenu("tray", "Выключить камеру");
    await captures(main).toEqual([]);
    await button(mini, "Включить камеру").waitFor();

    // The compact window joins the media server as a member of its own, with an identity ending in
    // "-mini". It publishes no tracks and subscribes to the one picture it shows, and it leaves
    // when the window is hidden.
    const watcher = async () => (await server.media.members()).find(({ identity }) => identity.endsWith("-mini"));
    await server.calls.shareScreen(marina.id, true);
    await mini.page.getByRole("img", { name: "Показывает экран" }).waitFor();
    await expectMedia(mini.page, { pictures: 1 });
    await expect.poll(watcher, PATIENT).toMatchObject({ tracks: [], subscriptions: [{ source: "screen_share" }] });

    await button(mini, "Вернуться к звонку").click();
    await isVisible(main).toBe(true);
    await isVisible(mini).toBe(false);
    await expect.poll(watcher, PATIENT).toBeUndefined();

    // Moving to another chat takes the call out of sight in the main window, and this brings the
    // compact one back.
    await chatRow(main, CHATS.launch.title).click();
    await isVisible(mini).toBe(true);
    await expectMedia(mini.page, { pictures: 1 });
    await clickAndLeave(button(mini, "Выйти"));
    await expect.poll(() => server.calls.current(pavel.id), PATIENT).toBeUndefined();
    await expect.poll(controls.windows, PATIENT).toMatchObject([{ id: main.id, visible: true }]);
  },
);

test.skipIf(usesExternalMedia)(
  "the compact window gets its picture though it is turned away at first, and again after it was put out",
  async ({ server, openDesktop }) => {
    const { app, main } = await openDesktop(pavel);
    await app.controls.closeWindow(main.id);
    await server.calls.start(marina.id, pavel.id, "video");
    const mini = await app.window(MINI_WINDOW);
    await watchMedia(mini.page);
    const admit = server.media.refuseJoins(503, "-mini");
    // The wait for the failed connection is set up before the click that causes it. Joins are let
    // through only after the failure has been seen, so the picture must come from a later attempt.
    const refused = mini.page.waitForEvent("console", (line) => line.text().includes("Unable to connect"));
    await button(mini, "Видео").click();
    await refused;
    admit();
    await expectMedia(mini.page, { pictures: 1 });

    const watcher = (await server.media.members()).find(({ identity }) => identity.endsWith("-mini"));
    await server.media.kick(watcher?.identity ?? "");
    // First no picture, then one again: without the first check the second could pass on the old
    // picture before the removal is noticed.
    await expectMedia(mini.page, { pictures: 0 });
    await expectMedia(mini.page, { pictures: 1 });
  },
);

test.skipIf(usesExternalMedia)(
  "a notification only shows the call; the tray answers it and hangs up",
  async ({ server, openDesktop }) => {
    const { app, main } = await openDesktop(pavel);
    const { controls } = app;
    await watchMedia(main.page);
    await server.calls.start(marina.id, pavel.id, "video");
    await expect.poll(controls.notifications).toEqual([{ title: "Входящий звонок", body: `${marina.name} · видео` }]);
    await controls.clickNotification(0);
    await main.page.getByRole("heading", { name: "Звонки" }).waitFor();
    await button(main, "Принять").waitFor();
    // Clicking the notification has opened the call page, yet nothing is captured, so the call has
    // not been answered by it.
    await captures(main).toEqual([]);

    await expect.poll(() => controls.menuLabels("tray")).toContain("Ответить с аудио");
    await controls.chooseInMenu("tray", "Ответить с аудио");
    await captures(main).toEqual(["microphone"]);
    await expect.poll(controls.notifications).toEqual([]);

    // Leaving full screen by the system's own control also leaves the panel's.
    await server.calls.shareScreen(marina.id, true);
    await main.page.locator(".callPanel figure video").dblclick();
    // The window has to be in full screen before it is taken out of it, or the last check could
    // pass on a panel that never entered.
    await expect.poll(main.state, PATIENT).toMatchObject({ fullScreen: true });
    await main.page.evaluate(() => velmoDesktop?.setWindowFullscreen(false));
    await main.page.locator(".callPanel:not([data-fullscreen])").waitFor();

    await controls.chooseInMenu("tray", "Завершить звонок");
    await captures(main).toEqual([]);
    await expect.poll(() => server.calls.current(pavel.id), PATIENT).toBeUndefined();
  },
);

test.skipIf(usesExternalMedia)(
  "the compact window tells of a refused camera and a shared screen, and nothing outlasts what it shows",
  async ({ server, openDesktop }) => {
    const { app, main } = await openDesktop(pavel);
    const { controls } = app;
    await watchMedia(main.page);
    // Must run before the camera is first asked for, as it replaces the function through which the
    // page opens it.
    await main.page.evaluate(holdCameraPrompts);
    await controls.closeWindow(main.id);
    await server.calls.start(marina.id, pavel.id, "audio");
    const mini = await app.window(MINI_WINDOW);
    await button(mini, "Аудио").click();
    await captures(main).toEqual(["microphone"]);

    // Checks every 50 milliseconds and not on animation frames, which is the default, because the
    // main window is hidden and a hidden page may draw none.
    const promptIsOpen = () => main.page.waitForFunction(() => "answerPrompt" in window, null, { polling: 50 });
    const answerPrompt = (isAllowed: boolean) =>
      main.page.evaluate((answer) => (window as PromptingWindow).answerPrompt?.(answer), isAllowed);
    await button(mini, "Включить камеру").click();
    await promptIsOpen();
    await answerPrompt(false);
    await mini.page.getByRole("alert").getByText("Нет доступа к камере").waitFor();

    await button(mini, "Включить камеру").click();
    await promptIsOpen();
    // The camera is given up while its prompt is still open, and the permission comes afterwards.
    // The late capture has to be ended at once and not switch the camera back on.
    await button(mini, "Выключить камеру").click();
    await button(mini, "Включить камеру").waitFor();
    await answerPrompt(true);
    await expect.poll(() => capturedTracks(main.page), PATIENT).toContainEqual({ source: "camera", state: "ended" });

    const shareNotice = mini.page.getByText("Вы показываете экран");
    await button(mini, "Показать экран").click();
    await clickAndLeave(button(await app.window(PICKER), "Экран 2"));
    await shareNotice.waitFor();
    await captures(main).toEqual(["microphone", "screen"]);
    await server.media.goOffline();
    await mini.page.getByText("Переподключаемся…").waitFor();
    server.media.goOnline();
    await mini.page.getByRole("alert").waitFor({ state: "detached" });
    await shareNotice.waitFor();
    await controls.chooseInMenu("tray", "Остановить показ экрана");
    await shareNotice.waitFor({ state: "detached" });
    await captures(main).toEqual(["microphone"]);

    await expect.poll(() => controls.menuLabels("tray")).toContain("Показать экран");
    await controls.chooseInMenu("tray", "Показать экран");
    // The picker is left open on purpose of the next step: the caller leaves, and the choice of a
    // screen must close together with the compact window, leaving the main one alone in the list.
    await app.window(PICKER);
    await server.calls.leave(marina.id);
    await main.page.locator(".callPanel").waitFor({ state: "detached" });
    expect(await liveCaptures(main.page)).toEqual([]);
    await expect.poll(controls.windows, PATIENT).toMatchObject([{ id: main.id, visible: true }]);
  },
);

test("the video player goes on from where the video was, changes speed in place, and closes", async ({
  openDesktop,
}) => {
  const { app, main } = await openDesktop(pavel);
  const url = `data:video/mp4;base64,${readFileSync(CLIP, "base64")}`;
  // Quarter speed stretches what is left of the clip to four times its length, which leaves time
  // to look at it while it plays.
  const payload = { url, filename: "Ролик.mp4", currentTime: 2, muted: true, volume: 0.5, playbackRate: 0.25 };
  await main.page.evaluate((request) => velmoDesktop?.openVideoPlayer(request), payload);

  const player = await app.window(/desktopVideoPlayer=1/);
  // Reads where playback began and whether it has moved on. A last played range from 1.98 with the
  // position at 2.4 gives from 2 and isPastStart true; before anything has played, from is null.
  const playback = () =>
    player.page.locator("video").evaluate(({ currentTime, muted, volume, playbackRate, played }: HTMLVideoElement) => ({
      from: played.length > 0 ? Math.round(played.start(played.length - 1)) : null,
      isPastStart: currentTime > 2,
      muted,
      volume,
      playbackRate,
    }));
  const resumed = { from: 2, isPastStart: true, muted: true, volume: 0.5 };
  await expect.poll(playback, PATIENT).toEqual({ ...resumed, playbackRate: 0.25 });
  expect(await player.state()).toMatchObject({ visible: true, fullScreen: true });
  await button(player, "1.5×").click();
  // The same start after the change of speed shows that the video was not loaded again.
  expect(await playback()).toEqual({ ...resumed, playbackRate: 1.5 });

  await clickAndLeave(button(player, "Закрыть Ролик.mp4"));
  await expect.poll(player.state).toBeUndefined();
});

/**
 * Holds back each camera request until a test answers it. The function is sent to the page as
 * text, so it can use nothing from this module but types.
 */
function holdCameraPrompts(): void {
  const own = window as PromptingWindow;
  const capture = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
  navigator.mediaDevices.getUserMedia = (constraints) => {
    // Requests for sound alone pass straight through, so answering with audio is not held up.
    if (!constraints?.video) return capture(constraints);
    return new Promise((resolve, reject) => {
      own.answerPrompt = async (isAllowed) => {
        // Removed before the answer is given, so that the next wait for a prompt cannot take this
        // one for a new one.
        delete own.answerPrompt;
        // The real capture starts only on consent; a refusal rejects with NotAllowedError, the
        // name a browser uses when access is denied.
        if (isAllowed) resolve(await capture(constraints));
        else reject(new DOMException("", "NotAllowedError"));
      };
    });
  };
}
